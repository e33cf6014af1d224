#include "simulator/behaviour.h"

static const Behaviour particulate_matter("particulate_matter", [](SimulatedDevice &device) {
    device.set("get_enable", true);
    device.set("get_sensor_info", {145, 0, 0, 0});
    device.live("get_pm_concentration", [&] {
        double dust = 12 + 5 * wave(device, 20s);
        return json{0.6 * dust, dust, 1.2 * dust};
    });
    device.live("get_pm_count", [&] {
        double dust = 12 + 5 * wave(device, 20s);
        return json{180 * dust, 52 * dust, 9 * dust, dust, 0.3 * dust, 0.1 * dust};
    });
});
