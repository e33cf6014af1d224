#include "simulator/devices/surroundings.h"

// The measurement has an error, which the initial calibration corrects.
static const Behaviour analog_in_v3("analog_in_v3", [](SimulatedDevice &device) {
    device.set("get_calibration", {{"offset", -12}, {"multiplier", 5000}, {"divisor", 4900}});
    keep_settings(device, {"calibration"});
    device.live("get_voltage", [&] {
        const double measured = 0.98 * get_supply_voltage(device) + 12;
        const json calibration = device.get("get_calibration");
        const double voltage = (measured + int(calibration["offset"])) * int(calibration["multiplier"]) /
                               std::max(int(calibration["divisor"]), 1);
        return std::clamp(voltage, 0.0, 65'535.0);
    });
});
