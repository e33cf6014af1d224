#pragma once

#include "simulator/devices/surroundings.h"

// A sensor that is pointed at a cup of coffee.
inline void equip_infrared_thermometer(SimulatedDevice &device) {
    device.set("get_emissivity", 65'535);
    device.live("get_ambient_temperature", [&] { return 10 * get_room_temperature(device); });
    device.live("get_object_temperature", [&] { return 480 + 60 * wave(device, 45s); });
}
