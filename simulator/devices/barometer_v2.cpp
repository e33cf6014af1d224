#include "simulator/devices/air_pressure.h"
#include "simulator/devices/surroundings.h"

static const Behaviour barometer_v2("barometer_v2", [](SimulatedDevice &device) {
    equip_barometer(device, 1'000, [&] {
        const json calibration = device.get("get_calibration");
        return calibration["actual_air_pressure"].get<double>() - calibration["measured_air_pressure"].get<double>();
    });
    device.set("get_moving_average_configuration", {100, 100});
    device.set("get_sensor_configuration", {{"data_rate", 4}, {"air_pressure_low_pass_filter", 1}});
    device.live("get_temperature", [&] { return 100 * get_room_temperature(device); });
    keep_settings(device, {"calibration"});
});
