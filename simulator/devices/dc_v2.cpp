#include "simulator/devices/dc_motor.h"

static const Behaviour dc_v2("dc_v2", [](SimulatedDevice &device) {
    auto motor = equip_dc_motor_v2(device);
    device.live("get_power_statistics", [=] { return json{12000, motor->current()}; });
});
