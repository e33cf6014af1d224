#pragma once

#include "simulator/simulated_device.h"

// A display of 128 x 64 pixels that tells what it shows. get("read_pixels") gives all pixels row by row; clients, too,
// get the whole screen whatever window they ask for.
void equip_pixel_display(SimulatedDevice &device);
