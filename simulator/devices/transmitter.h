#pragma once

#include "simulator/behaviour.h"

// Sends codes to remote-controlled sockets. While one is being sent, further ones are ignored.
inline void equip_transmitter(SimulatedDevice &device, std::initializer_list<std::string> functions) {
    device.set("get_repeats", 5);
    device.live("get_switching_state", [&] { return device.remaining("code") > 0 ? 1 : 0; });
    for (const std::string &function : functions) {
        device.on(function, [&] {
            if (device.remaining("code") == 0)
                device.after("code", 50ms * device.get("get_repeats").get<int>(),
                             [&] { device.callback("CALLBACK_SWITCHING_DONE"); });
        });
    }
}
