#include "simulator/behaviour.h"

namespace {

// Time between two spectra of the smallest size. It doubles with each larger size.
constexpr milliseconds STEP = 12ms;

// Frequency in Hz below which each weighting attenuates. dB(Z) has none.
constexpr double CORNERS[] = {500, 150, 30, 300, 0, 700};

// Returns the magnitude of each frequency bin, for a tune over the hum of a room.
std::vector<double> measure(SimulatedDevice &device) {
    const json configuration = device.get("get_configuration");
    const size_t bins = size_t(64) << configuration["fft_size"].get<int>();
    const double bin_width = 20'480.0 / double(bins);
    const double corner = CORNERS[configuration["weighting"].get<size_t>()];

    constexpr int TUNE[] = {0, 4, 7, 12, 7, 4, 5, 9, 12, 17, 12, 9}; // semitones
    const double beat = 2 * device.seconds(), since_stroke = beat - std::floor(beat);
    const double tone = 880 * std::exp2(TUNE[size_t(beat) % std::size(TUNE)] / 12.0);

    std::vector<double> spectrum(bins);
    for (size_t i = 0; i < bins; ++i) {
        const double frequency = double(i) * bin_width;
        double magnitude = 60 / (1 + frequency / 400) * (1 + 0.4 * wave(device, 130ms, double(i) * 0.37));
        for (int overtone = 1; overtone <= 8; ++overtone) {
            const double distance = (frequency - tone * overtone) / std::max(bin_width, 60.0);
            magnitude += 4'000 / std::pow(overtone, 1.5) * std::exp(-3 * since_stroke - distance * distance);
        }
        const double squared = frequency * frequency;
        spectrum[i] = magnitude * (corner == 0 ? 1 : squared / (squared + corner * corner));
    }
    return spectrum;
}

} // namespace

static const Behaviour sound_pressure_level("sound_pressure_level", [](SimulatedDevice &device) {
    device.live("get_decibel", [&device] {
        double power = 1;
        for (double magnitude : measure(device))
            power += magnitude * magnitude / 2;
        return 100 * std::log10(power);
    });

    device.every("spectrum", STEP, [&device, elapsed = 0ms]() mutable {
        const milliseconds period(device.get("get_spectrum_callback_configuration").get<int64_t>());
        const milliseconds measuring = STEP * (1 << device.get("get_configuration")["fft_size"].get<int>());
        if (period == 0ms || (elapsed += STEP) < std::max(period, measuring))
            return;
        elapsed = 0ms;
        device.callback("CALLBACK_SPECTRUM", measure(device));
    });
});
