#include "simulator/devices/surroundings.h"

static const Behaviour uv_light_v2("uv_light_v2", [](SimulatedDevice &device) {
    device.live("get_uva", [&] { return 320'000 * get_sunshine(device); });
    device.live("get_uvb", [&] { return 14'000 * get_sunshine(device); });
    device.live("get_uvi", [&] { return 76 * get_sunshine(device); });
});
