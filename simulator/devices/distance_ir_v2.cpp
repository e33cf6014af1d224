#include "simulator/behaviour.h"

// A hand that moves in front of the sensor, through most of the measuring range of its type.
static const Behaviour distance_ir_v2("distance_ir_v2", [](SimulatedDevice &device) {
    device.set("get_moving_average_configuration", 25);
    device.set("get_distance_led_config", 3);
    static constexpr struct {
        double nearest, farthest; // mm
    } TYPES[] = {{40, 300}, {100, 800}, {200, 1500}};
    const auto get_nearness = [&] { return 0.5 + 0.4 * wave(device, 9s); };
    device.live("get_distance", [&, get_nearness] {
        const size_t type_index = device.get("get_sensor_type");
        const auto &type = TYPES[std::min(type_index, std::size(TYPES) - 1)];
        return type.nearest / std::lerp(type.nearest / type.farthest, 1, get_nearness());
    });
    device.live("get_analog_value", [=] { return 300 + 2'500 * get_nearness(); });
});
