#pragma once

#include "simulator/devices/monoflops.h"

inline void equip_solid_state_relay(SimulatedDevice &device) {
    equip_monoflops(device, [&](int, bool on) { device.store("get_state", on); }, "", "state");
    device.on("set_state", [&] { device.cancel(monoflop_timer(0)); });
}

inline void equip_two_relays(SimulatedDevice &device) {
    equip_monoflops(
        device, [&](int channel, bool on) { device.store("get_value", {{"channel" + std::to_string(channel), on}}); });
    device.on("set_value", [&] {
        device.cancel(monoflop_timer(0));
        device.cancel(monoflop_timer(1));
    });
}

inline void equip_four_outputs(SimulatedDevice &device) {
    equip_monoflops(device, [&](int channel, bool value) { write_level(device, channel, value); });
    device.on("set_value", [&] {
        for (int channel = 0; channel < 4; ++channel)
            device.cancel(monoflop_timer(channel));
    });
}
