#include "plugin_system/parts/picture_reader.h"

#include <algorithm>

constexpr int STRIP_PIXELS = 896; // the content of two answers

void PictureReader::read(const Picture &picture) {
    reading_ = std::make_unique<QObject>();
    read_strip(picture, {});
}

void PictureReader::read_strip(const Picture &picture, const Pixels &above, int attempts) {
    const int first = int(above.size()) / picture.width;
    const int last = std::min(first + STRIP_PIXELS / picture.width, picture.height) - 1;
    const size_t size = size_t(last + 1 - first) * size_t(picture.width);
    tab_.read_for(
        reading_.get(),
        [read = picture.read, first, last, size] {
            Pixels strip = read(first, last);
            if (strip.size() != size)
                throw Error(Error::WRONG_RESPONSE_LENGTH, "Picture is incomplete");
            return strip;
        },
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
            // One answer may get lost, and the next one may still belong to the previous strip. Retries are queued, so
            // that user commands don't have to wait for several time-outs.
            if (attempts > 1)
                return read_strip(picture, above, attempts - 1);
            reading_.reset();
            picture.on_failure();
        });
}
