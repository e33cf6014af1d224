#include "simulator/behaviour.h"

// A hand that moves in front of the sensor. The module looks up the distance in its table of sampling points, so a
// wrong table leads to wrong distances.
static const Behaviour distance_ir("distance_ir", [](SimulatedDevice &device) {
    constexpr int POINTS = 128, VALUES_PER_POINT = 32;
    for (int point = 0; point < POINTS; ++point) // in 1/100 cm, between 10 and 80 cm
        device.set("get_sampling_point", std::clamp(2'700'000 / (point * VALUES_PER_POINT + 1), 1'000, 8'000), point);

    device.live("get_analog_value", [&] { return 1'250 + 700 * wave(device, 9s); });
    device.live("get_distance", [&] {
        const int value = device.get("get_analog_value"), point = std::min(value / VALUES_PER_POINT, POINTS - 2);
        const double here = device.get("get_sampling_point", point), next = device.get("get_sampling_point", point + 1);
        const double hundredths = std::lerp(here, next, double(value - point * VALUES_PER_POINT) / VALUES_PER_POINT);
        return hundredths / 10;
    });
});
