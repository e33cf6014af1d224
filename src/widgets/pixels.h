#pragma once

#include <cstdint>
#include <vector>

#include <QColor>
#include <QImage>

// Pictures as displays take and tell them: one bool for each pixel, row by row from top to bottom.

// The pixels that have exactly this colour.
std::vector<bool> find_pixels(const QImage &image, const QColor &color);
// Without its colour a pixel stays as it is, and so do those that the display hasn't told. Surplus ones are ignored.
void paint_pixels(QImage &image, const std::vector<bool> &pixels, const QColor &set, const QColor &clear = {});

// For displays that are written in bands of eight rows: a byte for each column of a band, with the top pixel in its
// lowest bit.
std::vector<uint8_t> to_pages(const std::vector<bool> &pixels, int width);
