#pragma once

#include "simulator/devices/monoflops.h"

// Modules that can be grouped with others of their kind on the same board, to act as one module with sixteen channels.
inline void equip_module_group(SimulatedDevice &device) {
    device.live("get_available_for_group", [&] {
        int mask = 0;
        for (char port : device.ports_of_kind()) {
            if (port >= 'a' && port <= 'd')
                mask |= 1 << (port - 'a');
        }
        return mask;
    });
}

inline bool is_served(SimulatedDevice &device, int channel) {
    const std::string group = device.get("get_group");
    return group == "nnnn" ? channel < 4 : channel < 16 && group[size_t(channel / 4)] != 'n';
}

inline void equip_grouped_outputs(SimulatedDevice &device) {
    equip_module_group(device);
    equip_mask_monoflops(
        device,
        [&](int channel, bool on) { device.store("get_value", with_bit(device.get("get_value"), channel, on)); },
        [&](int channel) { return is_served(device, channel); });
    auto end_monoflops = [&] {
        for (int channel = 0; channel < 16; ++channel)
            device.cancel(monoflop_timer(channel));
    };
    device.on("set_value", end_monoflops);
    device.on("set_group", [=, &device] {
        end_monoflops();
        device.store("get_value", 0);
    });
}
