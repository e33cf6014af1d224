#include "simulator/devices/stepper_motor.h"

static const Behaviour stepper("stepper", [](SimulatedDevice &device) {
    equip_stepper_motor(device, "is_enabled");
    device.set("get_step_mode", 8);
    device.set("get_decay", 10000);
    watch_supply(device, {"get_stack_input_voltage", "get_external_input_voltage"});
});
