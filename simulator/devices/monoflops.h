#pragma once

#include "simulator/behaviour.h"

using WriteOutput = std::function<void(int channel, bool value)>;

inline std::string monoflop_timer(int channel) {
    return "monoflop " + std::to_string(channel);
}

// Sets an output to value. When the time is over, inverts it and calls report.
inline void run_monoflop(SimulatedDevice &device, int channel, bool value, const json &time_ms,
                         const WriteOutput &write, const WriteOutput &report) {
    write(channel, value);
    device.after(monoflop_timer(channel), milliseconds(time_ms.get<int64_t>()), [=] {
        write(channel, !value);
        report(channel, !value);
    });
}

// arguments is the channel, or null if there is only one.
inline json get_monoflop(SimulatedDevice &device, const json &arguments) {
    json monoflop = device.get("get_monoflop", arguments);
    monoflop["time_remaining"] = device.remaining(monoflop_timer(arguments.is_number() ? arguments.get<int>() : 0));
    return monoflop;
}

// Outputs that clients switch one at a time, permanently or as a monoflop. write sets the output itself. channel and
// value are field names, which differ between kinds. A single output has the channel 0.
inline void equip_monoflops(SimulatedDevice &device, const WriteOutput &write, const std::string &channel = "channel",
                            const std::string &value = "value") {
    device.on("set_monoflop", [=, &device](const json &request) {
        run_monoflop(device, request.value(channel, 0), request[value], request["time"], write,
                     [&device, single = !request.contains(channel)](int channel, bool value) {
                         device.callback("CALLBACK_MONOFLOP_DONE", single ? json(value) : json{channel, value});
                     });
    });
    device.answer("get_monoflop", [&device](const json &arguments) { return get_monoflop(device, arguments); });
    if (!device.device_class().find_function("set_selected_" + value))
        return;
    device.on("set_selected_" + value, [=, &device](const json &request) {
        device.cancel(monoflop_timer(request[channel]));
        write(request[channel], request[value]);
    });
}

// For devices whose "get_value" returns a list of channels.
inline void write_level(SimulatedDevice &device, int channel, bool level) {
    json levels = device.get("get_value");
    if (size_t(channel) >= levels.size())
        throw Refusal{1};
    levels[size_t(channel)] = level;
    device.store("get_value", levels);
}

// Outputs that clients select by masks. serves returns whether the device currently has a channel. With the infix
// "port_", the functions also take a port: "a" for the channels 0 to 7, and "b" for the others.
inline void equip_mask_monoflops(
    SimulatedDevice &device, const WriteOutput &write,
    std::function<bool(int channel)> serves = [](int) { return true; }, const std::string &infix = "") {
    auto select = [=](const json &request, auto f) {
        const int first = infix.empty() || request["port"] == "a" ? 0 : 8;
        for (int pin = 0; pin < 16; ++pin) {
            if (request["selection_mask"].get<int>() >> pin & 1 && serves(first + pin))
                f(first + pin, request["value_mask"].get<int>() >> pin & 1);
        }
    };
    // Inserts the port, if there is one, before the other values.
    auto with_port = [=](int channel, json values) {
        if (!infix.empty())
            values.insert(values.begin(), channel < 8 ? "a" : "b");
        return values;
    };
    auto get_pin = [=](int channel) { return infix.empty() ? channel : channel % 8; };

    device.on("set_" + infix + "monoflop", [=, &device](const json &request) {
        select(request, [&](int channel, bool value) {
            const int pin = get_pin(channel);
            device.store("get_" + infix + "monoflop", {int(value) << pin, request["time"], 0},
                         infix.empty() ? json(pin) : with_port(channel, json::array({pin})));
            run_monoflop(device, channel, value, request["time"], write, [=, &device](int channel, bool value) {
                device.callback("CALLBACK_MONOFLOP_DONE", with_port(channel, {1 << pin, int(value) << pin}));
            });
        });
    });
    device.answer("get_" + infix + "monoflop", [=, &device](const json &arguments) {
        const int channel =
            infix.empty() ? arguments.get<int>() : arguments["pin"].get<int>() + (arguments["port"] == "a" ? 0 : 8);
        if (!serves(channel))
            throw Refusal{1};
        json monoflop = device.get("get_" + infix + "monoflop", arguments);
        monoflop["time_remaining"] = device.remaining(monoflop_timer(channel));
        return monoflop;
    });
    device.on("set_selected_values", [=, &device](const json &request) {
        select(request, [&](int channel, bool value) {
            device.cancel(monoflop_timer(channel));
            write(channel, value);
        });
    });
}

inline int with_bit(int mask, int bit, bool on) {
    return on ? mask | 1 << bit : mask & ~(1 << bit);
}
