#include "simulator/devices/io_channels.h"

#include "simulator/devices/monoflops.h"

namespace {

// Returns whether the value has changed or, for a list, which items have.
json compare(const json &now, const json &last) {
    if (!now.is_array())
        return now != last;
    json changes = json::array();
    for (size_t i = 0; i < now.size(); ++i)
        changes.push_back(last.is_null() || now[i] != last[i]);
    return changes;
}

// Calls report as configured. Checks the configuration each time, because a reset clears it, but not the timer.
void report_periodically(SimulatedDevice &device, const std::string &getter, const json &arguments,
                         std::function<json()> read, std::function<void(json changes, json levels)> report) {
    const std::string name = getter + arguments.dump();
    const json configuration = device.get(getter, arguments);
    if (configuration["period"] == 0)
        return device.cancel(name);
    device.every(name, milliseconds(configuration["period"].get<int64_t>()), [=, &device, last = json()]() mutable {
        const json now = device.get(getter, arguments);
        if (now["period"] == 0)
            return;
        json levels = read();
        if (now["value_has_to_change"] == false || levels != last)
            report(compare(levels, last), levels);
        last = levels;
    });
}

// Adds a callback with the level of one channel, and one with those of all channels.
void equip_level_callbacks(SimulatedDevice &device, const std::string &setting, const std::string &callback) {
    device.on("set_" + setting, [=, &device](const json &configuration) {
        int channel = configuration["channel"];
        report_periodically(
            device, "get_" + setting, channel, [=, &device] { return device.get("get_value").at(size_t(channel)); },
            [=, &device](json changed, json level) {
                device.callback("CALLBACK_" + callback, {channel, changed, level});
            });
    });
    device.on("set_all_" + setting, [=, &device] {
        report_periodically(
            device, "get_all_" + setting, nullptr, [&] { return device.get("get_value"); },
            [=, &device](json changes, json levels) {
                device.callback("CALLBACK_ALL_" + callback, {changes, levels});
            });
    });
}

// Returns a function that counts the edges since its last call.
std::function<void()> equip_edge_counters(SimulatedDevice &device) {
    auto last = std::make_shared<json>(device.get("get_value"));
    auto count = [&device, last] {
        json levels = device.get("get_value");
        for (size_t channel = 0; channel < levels.size(); ++channel) {
            int edge = levels[channel] == (*last)[channel] ? -1 : levels[channel] == true ? 0 : 1;
            json counted = device.get("get_edge_count_configuration", channel)["edge_type"];
            if (edge == -1 || (counted != 2 && counted != edge))
                continue;
            json counter{channel, false};
            device.store("get_edge_count", device.get("get_edge_count", counter).get<int>() + 1, counter);
        }
        *last = levels;
    };
    device.on("set_edge_count_configuration",
              [&device](const json &request) { device.store("get_edge_count", 0, json{request["channel"], false}); });
    device.on_change("get_value", count);
    return count;
}

} // namespace

void equip_digital_inputs(SimulatedDevice &device) {
    device.live("get_value", [&] {
        json levels = json::array();
        for (int channel = 0; channel < 4; ++channel)
            levels.push_back(wave(device, 4s, channel / 8.0) > 0);
        return levels;
    });
    equip_level_callbacks(device, "value_callback_configuration", "VALUE");
    device.every("edges", 20ms, equip_edge_counters(device));
}

void equip_io_channels(SimulatedDevice &device, bool configuring_ends_monoflop) {
    auto is_output = [&](int channel) { return device.get("get_configuration", channel)["direction"] == "o"; };
    auto write = [&device](int channel, bool level) { write_level(device, channel, level); };
    auto write_output = [=](int channel, bool level) {
        if (is_output(channel))
            write(channel, level);
    };

    equip_monoflops(device, write_output);
    device.answer("get_monoflop", [=, &device](int channel) {
        if (!is_output(channel))
            throw Refusal{1};
        return get_monoflop(device, channel);
    });
    device.answer("set_value", [=, &device](const json &levels) {
        for (int channel = 0; channel < int(levels.size()); ++channel) {
            device.cancel(monoflop_timer(channel));
            write_output(channel, levels[size_t(channel)]);
        }
    });
    // For an input, the value switches the pull-up, whose level an unconnected input reads.
    device.on("set_configuration", [=, &device](const json &configuration) {
        if (configuring_ends_monoflop)
            device.cancel(monoflop_timer(configuration["channel"]));
        write(configuration["channel"], configuration["value"]);
    });
    equip_level_callbacks(device, "input_value_callback_configuration", "INPUT_VALUE");
    equip_edge_counters(device);
    device.answer("get_edge_count_configuration", [=, &device](int channel) {
        if (is_output(channel))
            throw Refusal{1};
        return device.get("get_edge_count_configuration", channel);
    });
}
