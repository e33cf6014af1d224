#include "widgets/pixels.h"

#include <algorithm>

std::vector<bool> find_pixels(const QImage &image, const QColor &color) {
    std::vector<bool> pixels;
    pixels.reserve(size_t(image.width()) * size_t(image.height()));
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x)
            pixels.push_back(image.pixel(x, y) == color.rgb());
    }
    return pixels;
}

void paint_pixels(QImage &image, const std::vector<bool> &pixels, const QColor &set, const QColor &clear) {
    const int count = int(std::min(pixels.size(), size_t(image.width()) * size_t(image.height())));
    for (int i = 0; i < count; ++i) {
        if (const QColor &color = pixels[size_t(i)] ? set : clear; color.isValid())
            image.setPixelColor(i % image.width(), i / image.width(), color);
    }
}

std::vector<uint8_t> to_pages(const std::vector<bool> &pixels, int width) {
    const size_t columns = size_t(width);
    std::vector<uint8_t> pages(pixels.size() / 8);
    for (size_t i = 0; i < pages.size(); ++i) {
        const size_t top = i / columns * 8 * columns + i % columns;
        for (size_t bit = 0; bit < 8; ++bit)
            pages[i] = uint8_t(pages[i] | pixels[top + bit * columns] << bit);
    }
    return pages;
}
