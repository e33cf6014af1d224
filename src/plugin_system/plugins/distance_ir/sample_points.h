#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include <QByteArray>

namespace distance_ir {

// A distance measured by the user, and the sensor's analog value at this distance.
struct SamplePoint {
    int distance; // cm
    int analog_value;
    bool operator==(const SamplePoint &) const = default;
};

// Parses lines of the form "distance:analog value", where "#" begins a comment. Throws std::invalid_argument with the
// reason if the text is malformed.
std::vector<SamplePoint> parse_sample_points(const QByteArray &text);

// The module's table for converting analog values to distances: an entry in 1/100 cm for every DIVIDER-th value.
constexpr int NUM_VALUES = 128;
constexpr int DIVIDER = 4096 / NUM_VALUES;
using SamplingPoints = std::array<uint16_t, NUM_VALUES>;

// The analog values must be ascending. Throws std::invalid_argument if no table can be made from the points.
SamplingPoints sample_interpolate(const std::vector<SamplePoint> &points);

} // namespace distance_ir
