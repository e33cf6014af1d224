#include "simulator/devices/electrodes.h"

static const Behaviour multi_touch_v2("multi_touch_v2", [](SimulatedDevice &device) {
    device.set("get_electrode_config", json(std::vector<bool>(ELECTRODES + 1, true)));
    device.set("get_electrode_sensitivity", 181);
    device.live("get_touch_state", [&] {
        const int touched = get_touched(device);
        json inputs = device.get("get_electrode_config");
        for (size_t input = 0; input < inputs.size(); ++input)
            inputs[input] = inputs[input] == true && (touched >> input & 1);
        return inputs;
    });
});
