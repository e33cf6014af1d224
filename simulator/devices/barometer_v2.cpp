#include "simulator/behaviour.h"

static const Behaviour barometer_v2("barometer_v2", [](SimulatedDevice &device) {
    device.set("get_reference_air_pressure", 1'013'250);
    device.live("get_air_pressure", [&] { return 1'009'400 + 180 * wave(device, 60s); });
    device.live("get_altitude", [&] {
        double ratio =
            device.get("get_air_pressure").get<double>() / device.get("get_reference_air_pressure").get<double>();
        return 44'330'000 * (1 - std::pow(ratio, 1 / 5.255));
    });
    device.live("get_temperature", [&] { return 2'240 + 60 * wave(device, 90s); });

    // 0 takes the present pressure.
    device.on("set_reference_air_pressure", [&](int pressure) {
        if (pressure == 0)
            device.store("get_reference_air_pressure", device.get("get_air_pressure"));
    });
});
