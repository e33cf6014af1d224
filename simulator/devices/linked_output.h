#pragma once

#include "simulator/behaviour.h"

// An output with both a voltage and a current. Setting one also sets the other, to the same fraction of its range.
inline void equip_linked_output(SimulatedDevice &device) {
    struct Range {
        double minimum, maximum;
    };
    static constexpr std::array<Range, 2> VOLTAGES = {{{0, 5'000}, {0, 10'000}}};
    static constexpr std::array<Range, 3> CURRENTS = {{{4'000, 20'000}, {0, 20'000}, {0, 24'000}}};
    static const auto convert = [](double value, const Range &from, const Range &to) {
        const double place = std::clamp((value - from.minimum) / (from.maximum - from.minimum), 0.0, 1.0);
        return to.minimum + place * (to.maximum - to.minimum);
    };
    const auto voltages = [&] { return VOLTAGES.at(device.get("get_configuration")["voltage_range"]); };
    const auto currents = [&] { return CURRENTS.at(device.get("get_configuration")["current_range"]); };

    device.set("get_configuration", {{"voltage_range", 1}, {"current_range", 0}});
    device.set("get_current", 4'000);
    device.on("set_voltage", [=, &device](const json &voltage) {
        device.store("get_current", convert(voltage, voltages(), currents()));
    });
    device.on("set_current", [=, &device](const json &current) {
        device.store("get_voltage", convert(current, currents(), voltages()));
    });
}
