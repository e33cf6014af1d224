#include "simulator/behaviour.h"

namespace {

struct Signal {
    double frequency; // Hz
    double duty_cycle;
    int64_t periods = 0; // so far
    int64_t count = 0;

    bool is_high(double seconds) const { return std::fmod(seconds * frequency, 1) < duty_cycle; }
};

json describe(const Signal &signal, double seconds) {
    return {{"duty_cycle", signal.duty_cycle * 10'000},
            {"period", 1e9 / signal.frequency},
            {"frequency", signal.frequency * 1'000},
            {"value", signal.is_high(seconds)}};
}

} // namespace

// Each channel has a different signal: a blinking lamp, the mains, the PWM of a motor, and a clock.
static const Behaviour industrial_counter("industrial_counter", [](SimulatedDevice &device) {
    const auto signals = std::make_shared<std::array<Signal, 4>>(
        std::array<Signal, 4>{{{0.8, 0.5}, {50, 0.5}, {12'500, 0.2}, {1'500'000, 0.33}}});
    device.set("get_channel_led_config", 3);

    device.every("signals", 10ms, [=, &device] {
        for (size_t channel = 0; channel < signals->size(); ++channel) {
            Signal &signal = (*signals)[channel];
            const int64_t periods = signal.frequency * device.seconds();
            int64_t edges = periods - std::exchange(signal.periods, periods);
            const json configuration = device.get("get_counter_configuration", channel);
            if (configuration["count_edge"] == 2) // both
                edges *= 2;
            const int direction = configuration["count_direction"];
            // The external count directions are reversed while another channel is low.
            const Signal &other = (*signals)[channel == 0 ? 2 : 1];
            const bool down = direction % 2 != (direction >= 2 && !other.is_high(device.seconds()));
            if (device.get("get_counter_active", channel) == true)
                signal.count += down ? -edges : edges;
        }
    });

    device.live("get_counter", [=](const json &channel) { return signals->at(channel).count; });
    device.answer("set_counter", [=](const json &values) { signals->at(values["channel"]).count = values["counter"]; });
    device.live("get_all_counter", [=] {
        json counts;
        for (const Signal &signal : *signals)
            counts += signal.count;
        return counts;
    });
    device.answer("set_all_counter", [=](const json &counts) {
        for (size_t channel = 0; channel < signals->size(); ++channel)
            (*signals)[channel].count = counts[channel];
    });

    device.live("get_signal_data",
                [=, &device](const json &channel) { return describe(signals->at(channel), device.seconds()); });
    device.live("get_all_signal_data", [=, &device] {
        json all;
        for (const Signal &signal : *signals) {
            const json data = describe(signal, device.seconds());
            for (const auto &[name, value] : data.items())
                all[name] += value;
        }
        return all;
    });

    device.live("get_all_counter_active", [=, &device] {
        json active;
        for (size_t channel = 0; channel < signals->size(); ++channel)
            active += device.get("get_counter_active", channel);
        return active;
    });
    device.answer("set_all_counter_active", [=, &device](const json &active) {
        for (size_t channel = 0; channel < signals->size(); ++channel)
            device.store("get_counter_active", active[channel], channel);
    });
});
