#include "simulator/behaviour.h"

// Turns slowly on a table. While there is no calibration, a user repeatedly aligns each axis with the earth's magnetic
// field, in both directions.
static const Behaviour compass("compass", [](SimulatedDevice &device) {
    using Axes = std::array<double, 3>;
    static constexpr double HORIZONTAL = 3'000, VERTICAL = 4'000; // the earth's field, in 10 nT
    // Offset and sensitivity of each axis, which the calibration corrects.
    static constexpr Axes OFFSET = {310, -240, 120}, RESPONSE = {1, 0.8, 1.25};

    device.set("get_calibration", {{"offset", {310, -240, 120}}, {"gain", {10'000, 12'500, 8'000}}});
    device.set("get_configuration", {{"data_rate", 0}, {"background_calibration", true}});
    keep_settings(device, {"calibration"});

    const auto get_field = [&device](bool is_turned) {
        Axes field = {};
        if (is_turned) {
            const int position = int(device.seconds() * 5) % 6;
            field[size_t(position / 2)] = std::hypot(HORIZONTAL, VERTICAL) * (position % 2 ? -1 : 1);
        } else {
            const double heading = 2 * M_PI * device.seconds() / 60;
            field = {HORIZONTAL * std::cos(heading), HORIZONTAL * std::sin(heading), VERTICAL};
        }
        return field;
    };
    device.live("get_magnetic_flux_density", [&device, get_field] {
        const json calibration = device.get("get_calibration");
        const json &offset = calibration["offset"], &gain = calibration["gain"];
        const Axes field = get_field(offset == json{0, 0, 0});
        json measured;
        for (size_t i = 0; i < field.size(); ++i)
            measured.push_back((field[i] * RESPONSE[i] + OFFSET[i] - offset[i].get<double>()) * gain[i].get<double>() /
                               10'000);
        return measured;
    });
    device.live("get_heading", [&] {
        const json field = device.get("get_magnetic_flux_density");
        const double degrees = std::atan2(field["y"].get<double>(), field["x"].get<double>()) * 180 / M_PI;
        return 10 * (degrees < 0 ? degrees + 360 : degrees);
    });
});
