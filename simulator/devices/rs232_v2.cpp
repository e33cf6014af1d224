#include "simulator/devices/serial_cable.h"

static const Behaviour rs232_v2("rs232_v2", [](SimulatedDevice &device) {
    device.set("get_configuration", {115'200, 0, 1, 8, 0});
    equip_serial_cable(device);
});
