#pragma once

#include "simulator/devices/monoflops.h"

// Pins that can be inputs or outputs, described by masks: of all pins or, with the infix "port_", of one of two ports.
// Unconnected inputs read their pull-ups. levels is "value" or "port", for the getter "get_value" or "get_port".
inline void equip_pins(SimulatedDevice &device, int count, const std::string &levels, const std::string &infix = "") {
    const std::string configuration = "get_" + infix + "configuration";
    const int all = (1 << count) - 1;
    device.set(configuration, {all, all});
    device.set("get_" + levels, all);

    auto write = [=, &device](int channel, bool high) {
        const json port = infix.empty() ? json() : json(channel < 8 ? "a" : "b");
        const int pin = channel % count;
        if (!(device.get(configuration, port)["direction_mask"].get<int>() >> pin & 1))
            device.store("get_" + levels, with_bit(device.get("get_" + levels, port), pin, high), port);
    };
    equip_mask_monoflops(device, write, [](int) { return true; }, infix);

    auto get_port = [=](const json &request) { return infix.empty() ? json() : request["port"]; };
    auto first_channel = [](const json &port) { return port == "b" ? 8 : 0; };
    device.answer("set_" + levels, [=, &device](const json &request) {
        const int mask = infix.empty() ? request : request["value_mask"];
        for (int pin = 0; pin < count; ++pin) {
            const int channel = first_channel(get_port(request)) + pin;
            device.cancel(monoflop_timer(channel));
            write(channel, mask >> pin & 1);
        }
    });
    device.on("set_" + infix + "configuration", [=, &device](const json &request) {
        const json port = get_port(request);
        json masks = device.get(configuration, port);
        int high = device.get("get_" + levels, port);
        for (int pin = 0; pin < count; ++pin) {
            if (!(request["selection_mask"].get<int>() >> pin & 1))
                continue;
            device.cancel(monoflop_timer(first_channel(port) + pin));
            masks["direction_mask"] = with_bit(masks["direction_mask"], pin, request["direction"] == "i");
            masks["value_mask"] = with_bit(masks["value_mask"], pin, request["value"]);
            high = with_bit(high, pin, request["value"]);
        }
        device.store(configuration, masks, port);
        device.store("get_" + levels, high, port);
    });
}
