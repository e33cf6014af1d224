#include "serial_cable.h"

static const Behaviour rs485("rs485", [](SimulatedDevice &device) {
    device.set("get_rs485_configuration", {115'200, 0, 1, 8, 0});
    device.set("get_modbus_configuration", {1, 1'000});
    device.answer("set_modbus_configuration", [&](const json &configuration) {
        if (configuration["slave_address"] > 0 && configuration["slave_address"] < 248) // others are reserved
            device.store("get_modbus_configuration", configuration);
    });
    equip_serial_cable(device);
});
