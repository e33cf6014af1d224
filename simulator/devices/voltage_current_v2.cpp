#include "simulator/devices/power_meter.h"

static const Behaviour voltage_current_v2("voltage_current_v2", [](SimulatedDevice &device) {
    device.set("get_calibration", {1, 1, 1, 1});
    equip_power_meter(device, "voltage", "current");
});
