#include "simulator/devices/surroundings.h"

static const Behaviour co2_v2("co2_v2", [](SimulatedDevice &device) {
    device.live("get_co2_concentration", [&] { return 620 + 140 * wave(device, 150s); });
    device.live("get_temperature", [&] { return 100 * get_room_temperature(device); });
    device.live("get_humidity", [&] { return 100 * get_room_humidity(device); });
    device.live("get_all_values", [&] {
        return json{device.get("get_co2_concentration"), device.get("get_temperature"), device.get("get_humidity")};
    });
});
