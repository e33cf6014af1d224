#include "plugin_system/parts/picture_reader.h"

#include <algorithm>

constexpr int STRIP_PIXELS = 896; // two answers of a device

void PictureReader::read(const Picture &picture) {
    reading_ = std::make_unique<QObject>();
    read_strip(picture, {});
}

void PictureReader::read_strip(const Picture &picture, const Pixels &above) {
    const int first = int(above.size()) / picture.width;
    const int last = std::min(first + STRIP_PIXELS / picture.width, picture.height) - 1;
    tab_.read_for(
        reading_.get(), [read = picture.read, first, last] { return read(first, last); },
        [=, this](const Pixels &strip) {
            Pixels pixels = above;
            pixels.insert(pixels.end(), strip.begin(), strip.end());
            if (last + 1 < picture.height)
                return read_strip(picture, pixels);
            reading_.reset();
            picture.on_read(pixels);
        },
        OnFailure::count,
        [=, this] {
            reading_.reset();
            picture.on_failure();
        });
}
