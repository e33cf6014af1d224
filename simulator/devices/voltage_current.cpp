#include "simulator/devices/power_meter.h"

static const Behaviour voltage_current("voltage_current", [](SimulatedDevice &device) {
    device.set("get_calibration", {1, 1});
    equip_power_meter(device, "", "gain");
});
