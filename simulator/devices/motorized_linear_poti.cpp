#include "simulator/behaviour.h"

// The motor moves the slider to the last position that was set.
static const Behaviour motorized_linear_poti("motorized_linear_poti", [](SimulatedDevice &device) {
    auto slide = std::make_shared<double>(50);
    device.set("get_motor_position", {*slide, 0, false, true});
    device.live("get_position", [slide] { return *slide; });
    device.on("set_motor_position", [&] { device.store("get_motor_position", {{"position_reached", false}}); });
    device.every("motor", 10ms, [&device, slide] {
        const json motor = device.get("get_motor_position");
        if (motor["position_reached"] == true)
            return;
        const double target = motor["position"], step = motor["drive_mode"] == 0 ? 3 : 0.5;
        *slide += std::clamp(target - *slide, -step, step);
        if (*slide != target)
            return;
        device.store("get_motor_position", {{"position_reached", true}});
        if (device.get("get_position_reached_callback_configuration") == true)
            device.callback("CALLBACK_POSITION_REACHED", target);
    });
});
