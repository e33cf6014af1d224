#include "simulator/devices/silent_stepper_driver.h"

static const Behaviour silent_stepper_v2("silent_stepper_v2", [](SimulatedDevice &device) {
    auto motor = equip_silent_stepper(device, "get_enabled");
    watch_supply(device, {"get_input_voltage"});
    watch_inputs(device, [=] { motor->drive(0); }, [=] { motor->full_brake(); });
});
