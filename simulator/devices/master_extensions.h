#pragma once

#include "simulator/behaviour.h"

#include <string>

// Extensions of a Master keep their settings in a memory of their own, which a reset of the Master doesn't touch.
inline void keep_settings(SimulatedDevice &device, std::initializer_list<std::string> names) {
    for (const std::string &name : names)
        device.on("set_" + name, [&device, name](const json &value) { device.set("get_" + name, value); });
}
