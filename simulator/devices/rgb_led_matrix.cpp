#include "simulator/behaviour.h"

// Shows and counts frames while the frame duration isn't 0.
static const Behaviour rgb_led_matrix("rgb_led_matrix", [](SimulatedDevice &device) {
    device.live("get_supply_voltage", [&] { return 5000 + 40 * wave(device, 20s); });
    device.on_change("get_frame_duration", [&device, frame = std::make_shared<uint32_t>(0)] {
        const milliseconds duration(device.get("get_frame_duration").get<int>());
        if (duration == 0ms)
            return device.cancel("frame");
        device.every("frame", duration, [=, &device] { device.callback("CALLBACK_FRAME_STARTED", ++*frame); });
    });
});
