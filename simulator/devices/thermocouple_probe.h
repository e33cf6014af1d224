#pragma once

#include "simulator/behaviour.h"

// A type K thermocouple in an oven. Changes of its error state are reported.
inline void equip_thermocouple_probe(SimulatedDevice &device) {
    device.set("get_configuration", {16, 3, 0});
    device.live("get_temperature", [&] { return 18'200 + 650 * wave(device, 60s); });
    device.on_change("get_error_state", [&] {
        json state = device.get("get_error_state");
        device.callback("CALLBACK_ERROR_STATE", {state["over_under"], state["open_circuit"]});
    });
}
