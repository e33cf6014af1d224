#pragma once

#include <cstdint>
#include <vector>

#include <QColor>
#include <QImage>

// Pictures in the format of displays: one bool per pixel, row by row from top to bottom.

// Returns true for the pixels that have exactly this colour.
std::vector<bool> find_pixels(const QImage &image, const QColor &color);
// Paints true pixels in set, and false ones in clear, unless that is invalid. Missing and surplus pixels are ignored.
void paint_pixels(QImage &image, const std::vector<bool> &pixels, const QColor &set, const QColor &clear = {});

// For displays that are written in pages of eight rows. Returns one byte per column of a page, with the top pixel in
// the lowest bit.
std::vector<uint8_t> to_pages(const std::vector<bool> &pixels, int width);
