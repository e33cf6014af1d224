#include "simulator/devices/electrodes.h"

static const Behaviour multi_touch("multi_touch", [](SimulatedDevice &device) {
    device.set("get_electrode_config", EVERY_INPUT);
    device.set("get_electrode_sensitivity", 181);
    device.live("get_touch_state", [&] { return get_touched(device) & device.get("get_electrode_config").get<int>(); });
    device.every("fingers", 20ms, [&device, last = json(0)]() mutable {
        const json touched = device.get("get_touch_state");
        if (touched != std::exchange(last, touched))
            device.callback("CALLBACK_TOUCH_STATE", touched);
    });
});
