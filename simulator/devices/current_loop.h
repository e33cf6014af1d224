#pragma once

#include "simulator/behaviour.h"

// A sensor with an output of 4 mA to 20 mA at the first input, nothing at the second.
inline void equip_current_loops(SimulatedDevice &device) {
    device.live("get_current",
                [&](const json &channel) { return channel == 0 ? 12'000'000 + 6'000'000 * wave(device, 25s) : 0; });
}
