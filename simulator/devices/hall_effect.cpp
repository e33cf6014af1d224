#include "simulator/behaviour.h"

// A magnet on a turning wheel.
static const Behaviour hall_effect("hall_effect", [](SimulatedDevice &device) {
    device.set("get_edge_count_config", {0, 100});
    device.live("get_value", [&] { return wave(device, 3s) > 0; });

    auto last = std::make_shared<json>(device.get("get_value"));
    auto count_edges = [&device, last] {
        json value = device.get("get_value");
        if (value == std::exchange(*last, value))
            return;
        int edge = value == true ? 1 : 0; // falling edge when the magnet approaches
        int counted = device.get("get_edge_count_config")["edge_type"];
        if (counted == edge || counted == 2)
            device.store("get_edge_count", device.get("get_edge_count", false).get<int64_t>() + 1, false);
    };
    device.on_change("get_value", count_edges);
    device.every("magnet", 20ms, count_edges);
    device.on("set_edge_count_config", [&] { device.store("get_edge_count", 0, false); });
});
