#include "simulator/devices/silent_stepper_driver.h"

static const Behaviour silent_stepper("silent_stepper", [](SimulatedDevice &device) {
    equip_silent_stepper(device, "is_enabled");
    watch_supply(device, {"get_stack_input_voltage", "get_external_input_voltage"});
});
