#pragma once

#include "simulator/simulated_device.h"

// Pixels that clients read and write in windows.
struct PixelPlane {
    std::string name; // "pixels" for "read_pixels", which without a window is the whole plane, row by row
    size_t width, height;
    size_t chunk; // how many go into an answer
};

void equip_pixel_plane(SimulatedDevice &device, const PixelPlane &plane);

// Simulated displays have no fonts: a character is a pile of lines, one for each bit of its code. Calls paint for each
// pixel of the text, counted from its corner.
void paint_text(const std::string &text, size_t character_width, size_t character_height,
                const std::function<void(size_t x, size_t y, bool set)> &paint);

// A display of 128 x 64 pixels that tells what it shows.
void equip_pixel_display(SimulatedDevice &device);
