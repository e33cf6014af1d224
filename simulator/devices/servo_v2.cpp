#include "simulator/devices/servos.h"

static const Behaviour servo_v2("servo_v2", [](SimulatedDevice &device) {
    const auto get_motion = [&](int output) -> Servos::Motion {
        const json motion = device.get("get_motion_configuration", output);
        const double velocity = motion["velocity"];
        return {velocity == 0 ? std::nullopt : std::optional(velocity), motion["acceleration"], motion["deceleration"]};
    };
    constexpr int OUTPUTS = 10;
    equip_servos(
        device,
        {.outputs = OUTPUTS,
         .all_outputs = 65535,
         .number = "servo_channel",
         .enabled = "get_enabled",
         .get_motion = get_motion,
         .tells_position_reached =
             [&](int output) { return device.get("get_position_reached_callback_configuration", output) == true; }},
        {{"set_enable", "get_enabled"},
         {"set_position", "get_position"},
         {"set_motion_configuration", "get_motion_configuration"},
         {"set_period", "get_period"},
         {"set_degree", "get_degree"},
         {"set_pulse_width", "get_pulse_width"}});
    device.set("get_motion_configuration", {10000, 20000, 20000});
    device.set("get_input_voltage", 7400);
    device.live("get_status", [&] {
        const auto collect = [&](const std::string &getter) {
            json values = json::array();
            for (int output = 0; output < OUTPUTS; ++output)
                values.push_back(device.get(getter, output));
            return values;
        };
        return json{{"enabled", collect("get_enabled")},
                    {"current_position", collect("get_current_position")},
                    {"current_velocity", collect("get_current_velocity")},
                    {"current", collect("get_servo_current")},
                    {"input_voltage", device.get("get_input_voltage")}};
    });
});
