#include "plugin_system/parts/picture_reader.h"

#include <algorithm>

constexpr int STRIP_PIXELS = 896; // the content of two answers

void PictureReader::read(const Picture &picture) {
    reading_ = std::make_unique<QObject>();
    read_strip(picture, 0, {});
}

void PictureReader::read_strip(const Picture &picture, int first, const Pixels &above) {
    const int last = std::min(first + STRIP_PIXELS / picture.width, picture.height) - 1;
    tab_.read_for(
        reading_.get(),
        [read = picture.read, first, last] {
            // Retries twice: one answer may get lost, and the next one may still belong to the previous strip.
            for (int attempts_left = 2;; --attempts_left) {
                try {
                    return read(first, last);
                } catch (const Error &) {
                    if (attempts_left == 0)
                        throw;
                }
            }
        },
        [=, this](const Pixels &strip) {
            Pixels pixels = above;
            pixels.insert(pixels.end(), strip.begin(), strip.end());
            if (last + 1 < picture.height)
                return read_strip(picture, last + 1, pixels);
            reading_.reset();
            picture.on_read(pixels);
        },
        OnFailure::count,
        [=, this] {
            reading_.reset();
            picture.on_failure();
        });
}
