#pragma once

#include "simulator/behaviour.h"

// A Pt100 in a pot of tea.
inline void equip_ptc_probe(SimulatedDevice &device) {
    device.set("get_wire_mode", 2);
    device.set("is_sensor_connected", true);
    device.live("get_temperature", [&] { return 6'450 + 380 * wave(device, 60s); });
}
