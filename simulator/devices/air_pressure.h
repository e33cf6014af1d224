#pragma once

#include "simulator/behaviour.h"

// The altitude is relative to the level of the reference pressure. get_correction returns what the calibration adds.
inline void equip_barometer(SimulatedDevice &device, double units_per_meter, std::function<double()> get_correction) {
    device.set("get_reference_air_pressure", 1'013'250);
    device.live("get_air_pressure",
                [&device, get_correction] { return 1'009'400 + 180 * wave(device, 60s) + get_correction(); });
    device.live("get_altitude", [&device, units_per_meter] {
        const double ratio =
            device.get("get_air_pressure").get<double>() / device.get("get_reference_air_pressure").get<double>();
        return 44'330 * units_per_meter * (1 - std::pow(ratio, 1 / 5.255));
    });

    // 0 sets the reference to the measured pressure.
    device.on("set_reference_air_pressure", [&](int pressure) {
        if (pressure == 0)
            device.store("get_reference_air_pressure", device.get("get_air_pressure"));
    });
}
