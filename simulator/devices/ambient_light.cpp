#include "simulator/devices/surroundings.h"

// In the shade, where the light stays within the sensor's range.
static const Behaviour ambient_light("ambient_light", [](SimulatedDevice &device) {
    device.live("get_illuminance", [&] { return 10 * get_lamplight(device) + 8'000 * get_sunshine(device); });
});
