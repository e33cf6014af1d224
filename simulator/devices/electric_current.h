#pragma once

#include "simulator/behaviour.h"

// A motor that runs under a changing load. Calibrating takes the present current for none.
inline void equip_electric_current(SimulatedDevice &device) {
    auto zero = std::make_shared<double>(0);
    auto flow = [&device] { return 2'400 + 700 * wave(device, 6s); };
    device.live("get_current", [=] { return flow() - *zero; });
    device.on("calibrate", [=] { *zero = flow(); });
}
