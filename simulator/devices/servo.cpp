#include "simulator/devices/servos.h"

static const Behaviour servo("servo", [](SimulatedDevice &device) {
    constexpr int AT_ONCE = 65535;
    const auto get_motion = [&](int output) -> Servos::Motion {
        const int velocity = device.get("get_velocity", output), acceleration = device.get("get_acceleration", output);
        const double ramp = acceleration == AT_ONCE ? 0 : acceleration;
        return {velocity == AT_ONCE ? std::nullopt : std::optional<double>(velocity), ramp, ramp};
    };
    equip_servos(
        device,
        {.outputs = 7,
         .all_outputs = 255,
         .number = "servo_num",
         .enabled = "is_enabled",
         .get_motion = get_motion,
         .tells_position_reached = [&](int) { return device.get("is_position_reached_callback_enabled") == true; }},
        {{"enable", "is_enabled"},
         {"disable", "is_enabled"},
         {"set_position", "get_position"},
         {"set_velocity", "get_velocity"},
         {"set_acceleration", "get_acceleration"},
         {"set_period", "get_period"},
         {"set_degree", "get_degree"},
         {"set_pulse_width", "get_pulse_width"}});
    device.set("get_velocity", 10000);
    device.set("get_acceleration", 20000);
    device.set("get_output_voltage", 5000);
    device.set("get_minimum_voltage", 5000);
    watch_supply(device, {"get_stack_input_voltage", "get_external_input_voltage"});
});
