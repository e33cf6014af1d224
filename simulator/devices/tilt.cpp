#include "simulator/behaviour.h"

// A ball that rolls back and forth, and vibrates before it does.
static const Behaviour tilt("tilt", [](SimulatedDevice &device) {
    device.live("get_tilt_state", [&] {
        const double slope = wave(device, 10s);
        return slope > 0.2 ? 1 : slope > -0.1 ? 2 : 0;
    });

    auto last = std::make_shared<json>(device.get("get_tilt_state"));
    const auto tell = [&device, last] {
        const json state = device.get("get_tilt_state");
        if (state != std::exchange(*last, state) && device.get("is_tilt_state_callback_enabled") == true)
            device.callback("CALLBACK_TILT_STATE", state);
    };
    device.on_change("get_tilt_state", tell);
    device.every("ball", 20ms, tell);
});
