#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include <QByteArray>

namespace distance_ir {

// A distance that somebody has measured with a ruler, and what the sensor said there.
struct SamplePoint {
    int distance; // cm
    int analog_value;
    bool operator==(const SamplePoint &) const = default;
};

// One "distance:analog value" a line, by rising analog value; "#" begins a comment. Throws std::invalid_argument with
// the reason if the text is anything else.
std::vector<SamplePoint> parse_sample_points(const QByteArray &text);

// The table by which the module turns an analog value into a distance: one entry in 1/100 cm every DIVIDER values.
constexpr int NUM_VALUES = 128;
constexpr int DIVIDER = 4096 / NUM_VALUES;
using SamplingPoints = std::array<uint16_t, NUM_VALUES>;

// Throws std::invalid_argument if there is no table for these points.
SamplingPoints sample_interpolate(const std::vector<SamplePoint> &points);

} // namespace distance_ir
