#pragma once

#include "simulator/behaviour.h"

// Outputs that clients switch one by one, or for a time after which they switch back. "write" sets the output itself.
inline void equip_monoflops(SimulatedDevice &device, std::function<void(int channel, bool value)> write) {
    auto timer = [](int channel) { return "monoflop " + std::to_string(channel); };
    device.on("set_monoflop", [=, &device](const json &request) {
        int channel = request["channel"];
        bool value = request["value"];
        write(channel, value);
        device.after(timer(channel), milliseconds(request["time"].get<int64_t>()), [=, &device] {
            write(channel, !value);
            device.callback("CALLBACK_MONOFLOP_DONE", {channel, !value});
        });
    });
    device.answer("get_monoflop", [=, &device](int channel) {
        json monoflop = device.get("get_monoflop", channel);
        monoflop["time_remaining"] = device.remaining(timer(channel));
        return monoflop;
    });
    device.on("set_selected_value", [=, &device](const json &request) {
        device.cancel(timer(request["channel"]));
        write(request["channel"], request["value"]);
    });
}
