#pragma once

#include "simulator/simulated_device.h"

// A display of 128 x 64 pixels that tells what it shows. "read_pixels" without a window is the whole screen, row by
// row.
void equip_pixel_display(SimulatedDevice &device);
