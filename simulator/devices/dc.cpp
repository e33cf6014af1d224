#include "simulator/devices/dc_motor.h"

static const Behaviour dc("dc", [](SimulatedDevice &device) {
    device.set("get_acceleration", 10000);
    device.set("get_pwm_frequency", 15000);
    device.set("get_minimum_voltage", 6000);
    watch_supply(device, {"get_stack_input_voltage", "get_external_input_voltage"});
    auto motor = equip_dc_motor(device, {.enabled = "is_enabled", .ramp = [&] {
                                             const int acceleration = device.get("get_acceleration");
                                             return std::pair(acceleration, acceleration);
                                         }});
    device.live("get_current_consumption", [=] { return motor->current(); });
    device.on_change("get_current_consumption",
                     [=, &device] { motor->check_current(device.get("get_current_consumption")); });
});
