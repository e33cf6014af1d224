#include "simulator/behaviour.h"

namespace {

constexpr double FREQUENCY = 50, PHASE_SHIFT = 0.32; // Hz; radians by which the current lags behind

double get_voltage(SimulatedDevice &device) { // V, correct if the ratio is set to 25.56
    if (device.get("get_transformer_status")["voltage_transformer_connected"] == false)
        return 0;
    const double ratio = device.get("get_transformer_calibration")["voltage_ratio"];
    return (231 + 1.5 * wave(device, 50s)) * ratio / 2'556;
}

// The load in a flat: a fridge, and now and then a kettle.
double get_current(SimulatedDevice &device) { // A
    if (device.get("get_transformer_status")["current_transformer_connected"] == false)
        return 0;
    const double time = device.seconds();
    const double ratio = device.get("get_transformer_calibration")["current_ratio"];
    const double kettle = std::fmod(time, 60) > 40 ? 8.7 : 0, fridge = std::fmod(time, 25) < 12 ? 0.6 : 0;
    return (0.9 + 0.05 * wave(device, 4s) + fridge + kettle) * ratio / 3'000;
}

json get_waveform(SimulatedDevice &device) {
    constexpr int SAMPLES = 768;
    constexpr double SECONDS_PER_SAMPLE = 0.07185e-3;
    const double voltage = std::sqrt(2) * get_voltage(device), current = std::sqrt(2) * get_current(device);
    const double start = 2 * M_PI * std::fmod(device.seconds() * FREQUENCY, 1);
    json waveform = json::array();
    for (int i = 0; i < SAMPLES; ++i) {
        const double angle = start + 2 * M_PI * FREQUENCY * SECONDS_PER_SAMPLE * i, late = angle - PHASE_SHIFT;
        waveform.push_back(10 * voltage * std::sin(angle));
        waveform.push_back(100 * current * (std::sin(late) + 0.08 * std::sin(3 * late)));
    }
    return waveform;
}

} // namespace

static const Behaviour energy_monitor("energy_monitor", [](SimulatedDevice &device) {
    device.set("get_transformer_status", {true, true});
    device.set("get_transformer_calibration", {2'556, 3'000, 0});

    auto energy = std::make_shared<double>(1'250); // Wh
    device.every("energy", 100ms, [&device, energy] {
        *energy += get_voltage(device) * get_current(device) * std::cos(PHASE_SHIFT) * 0.1 / 3'600;
    });
    device.on("reset_energy", [energy] { *energy = 0; });

    device.live("get_energy_data", [&device, energy] {
        const double voltage = get_voltage(device), current = get_current(device), power = voltage * current;
        return json{100 * voltage,
                    100 * current,
                    100 * *energy,
                    100 * power * std::cos(PHASE_SHIFT),
                    100 * power,
                    100 * power * std::sin(PHASE_SHIFT),
                    power > 0 ? 1'000 * std::cos(PHASE_SHIFT) : 0,
                    100 * (FREQUENCY + 0.02 * wave(device, 15s))};
    });
    device.live("get_waveform", [&device] { return get_waveform(device); });
});
