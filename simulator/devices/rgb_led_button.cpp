#include "simulator/devices/hand.h"

static const Behaviour rgb_led_button("rgb_led_button", [](SimulatedDevice &device) {
    device.live("get_button_state", [&] { return is_button_held(device) ? 0 : 1; });
    device.every("button", 20ms, [&device, last = device.get("get_button_state")]() mutable {
        const json state = device.get("get_button_state");
        if (state != std::exchange(last, state))
            device.callback("CALLBACK_BUTTON_STATE_CHANGED", state);
    });
});
