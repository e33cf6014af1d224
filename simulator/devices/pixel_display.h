#pragma once

#include "simulator/simulated_device.h"

// A bitmap that clients read and write in rectangular windows.
struct PixelPlane {
    std::string name; // "pixels" for "read_pixels"; get("read_pixels") returns the whole plane, row by row
    size_t width, height;
    size_t chunk; // pixels per answer
};

void equip_pixel_plane(SimulatedDevice &device, const PixelPlane &plane);

// Draws text without a font: a character is a stack of lines, one for each bit of its code. Calls paint for each pixel,
// relative to the top left corner of the text.
void paint_text(const std::string &text, size_t character_width, size_t character_height,
                const std::function<void(size_t x, size_t y, bool set)> &paint);

// A display of 128 x 64 pixels that can be read back.
void equip_pixel_display(SimulatedDevice &device);
