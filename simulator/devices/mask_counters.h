#pragma once

#include "simulator/simulated_device.h"

// Edge counters that clients configure with a mask of pins, but read one at a time.
inline void equip_mask_counters(SimulatedDevice &device, int count) {
    device.on("set_edge_count_config", [=, &device](const json &request) {
        for (int pin = 0; pin < count; ++pin) {
            if (!(request["selection_mask"].get<int>() >> pin & 1))
                continue;
            device.store("get_edge_count_config", {request["edge_type"], request["debounce"]}, pin);
            device.store("get_edge_count", 0, {pin, false});
        }
    });
}
