#pragma once

#include "simulator/devices/surroundings.h"

// Daylight in 1/100 lx. Above the configured range, the device reports the end of that range.
inline void equip_illuminance(SimulatedDevice &device) {
    device.live("get_illuminance", [&] {
        constexpr double ENDS[] = {6'400'001, 3'200'001, 1'600'001, 800'001, 130'001, 60'001};
        double light = 100 * get_lamplight(device) + 480'000 * get_sunshine(device);
        size_t range = device.get("get_configuration")["illuminance_range"];
        return range < std::size(ENDS) ? std::min(light, ENDS[range]) : light;
    });
}
