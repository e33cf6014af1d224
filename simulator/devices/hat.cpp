#include "simulator/behaviour.h"

static const Behaviour hat("hat", [](SimulatedDevice &device) {
    device.set("get_quorblet_power", true);
    device.live("get_voltages", [&] { return json{5'080 + 25 * wave(device, 30s), 12'060 + 40 * wave(device, 40s)}; });
});
