#pragma once

#include "simulator/behaviour.h"

using WriteOutput = std::function<void(int channel, bool value)>;

inline std::string monoflop_timer(int channel) {
    return "monoflop " + std::to_string(channel);
}

// Sets an output for a time after which it flips back.
inline void run_monoflop(SimulatedDevice &device, int channel, bool value, const json &time_ms,
                         const WriteOutput &write, const WriteOutput &report) {
    write(channel, value);
    device.after(monoflop_timer(channel), milliseconds(time_ms.get<int64_t>()), [=] {
        write(channel, !value);
        report(channel, !value);
    });
}

// Outputs that clients switch one by one, or for a time. "write" sets the output itself. Kinds differ in what they call
// a channel and its value; a device with a single output has channel 0.
inline void equip_monoflops(SimulatedDevice &device, const WriteOutput &write, const std::string &channel = "channel",
                            const std::string &value = "value") {
    device.on("set_monoflop", [=, &device](const json &request) {
        run_monoflop(device, request.value(channel, 0), request[value], request["time"], write,
                     [&device, single = !request.contains(channel)](int channel, bool value) {
                         device.callback("CALLBACK_MONOFLOP_DONE", single ? json(value) : json{channel, value});
                     });
    });
    device.answer("get_monoflop", [&device](const json &arguments) {
        json monoflop = device.get("get_monoflop", arguments);
        monoflop["time_remaining"] = device.remaining(monoflop_timer(arguments.is_number() ? arguments.get<int>() : 0));
        return monoflop;
    });
    if (!device.device_class().find_function("set_selected_" + value))
        return;
    device.on("set_selected_" + value, [=, &device](const json &request) {
        device.cancel(monoflop_timer(request[channel]));
        write(request[channel], request[value]);
    });
}

// Of a device that tells its channels as a list.
inline void write_level(SimulatedDevice &device, int channel, bool level) {
    json levels = device.get("get_value");
    if (size_t(channel) >= levels.size())
        throw Refusal{1};
    levels[size_t(channel)] = level;
    device.store("get_value", levels);
}

// Outputs that clients select by masks. Of a channel that is no output at present, nothing is told.
inline void equip_mask_monoflops(SimulatedDevice &device, const WriteOutput &write,
                                 std::function<bool(int channel)> is_output) {
    auto select = [=](const json &request, auto f) {
        for (int channel = 0; channel < 16; ++channel) {
            if (request["selection_mask"].get<int>() >> channel & 1 && is_output(channel))
                f(channel, request["value_mask"].get<int>() >> channel & 1);
        }
    };
    device.on("set_monoflop", [=, &device](const json &request) {
        select(request, [&](int channel, bool value) {
            device.store("get_monoflop", {int(value) << channel, request["time"], 0}, channel);
            run_monoflop(device, channel, value, request["time"], write, [&device](int channel, bool value) {
                device.callback("CALLBACK_MONOFLOP_DONE", {1 << channel, int(value) << channel});
            });
        });
    });
    device.answer("get_monoflop", [=, &device](int channel) {
        if (!is_output(channel))
            throw Refusal{1};
        json monoflop = device.get("get_monoflop", channel);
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
