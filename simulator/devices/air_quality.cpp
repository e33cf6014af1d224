#include "simulator/devices/surroundings.h"

static const Behaviour air_quality("air_quality", [](SimulatedDevice &device) {
    device.live("get_iaq_index", [&] { return json{55 + 20 * wave(device, 150s), 3}; });
    device.live("get_temperature", [&] { return 100 * get_room_temperature(device); });
    device.live("get_humidity", [&] { return 100 * get_room_humidity(device); });
    device.live("get_air_pressure", [&] { return 100'940 + 18 * wave(device, 60s); });
    device.live("get_all_values", [&] {
        json index = device.get("get_iaq_index");
        return json{index["iaq_index"], index["iaq_index_accuracy"], device.get("get_temperature"),
                    device.get("get_humidity"), device.get("get_air_pressure")};
    });
});
