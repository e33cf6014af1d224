#pragma once

#include "simulator/behaviour.h"

// A motor under a changing load. Calibrating sets the present value as zero.
inline void equip_electric_current(SimulatedDevice &device) {
    auto zero = std::make_shared<double>(0);
    auto flow = [&device] { return 2'400 + 700 * wave(device, 6s); };
    device.live("get_current", [=] { return flow() - *zero; });
    device.on("calibrate", [=] { *zero = flow(); });
}
