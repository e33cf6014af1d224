#include "simulator/behaviour.h"

// A magnet on a turning wheel.
static const Behaviour hall_effect_v2("hall_effect_v2", [](SimulatedDevice &device) {
    device.set("get_counter_config", {{"high_threshold", 2'000}, {"low_threshold", -2'000}, {"debounce", 100'000}});
    device.live("get_magnetic_flux_density", [&] { return 3'200 * wave(device, 3s); });

    auto count_crossings = [&device, last = 0]() mutable {
        int density = device.get("get_magnetic_flux_density");
        json thresholds = device.get("get_counter_config");
        int side = density > thresholds["high_threshold"] ? 1 : density < thresholds["low_threshold"] ? -1 : 0;
        if (side != std::exchange(last, side) && side != 0)
            device.store("get_counter", device.get("get_counter", false).get<int64_t>() + 1, false);
    };
    device.every("magnet", 20ms, count_crossings);
    device.on("set_counter_config", [&] { device.store("get_counter", 0, false); });
});
