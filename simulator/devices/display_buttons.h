#pragma once

#include "simulator/behaviour.h"

// The push buttons of a character display. Press the first one with set("is_button_pressed", true, 0).
inline void equip_display_buttons(SimulatedDevice &device, int count) {
    device.on_change("is_button_pressed", [&device, last = std::vector<bool>(size_t(count))]() mutable {
        for (size_t button = 0; button < last.size(); ++button) {
            const bool pressed = device.get("is_button_pressed", button);
            if (pressed != last[button])
                device.callback(pressed ? "CALLBACK_BUTTON_PRESSED" : "CALLBACK_BUTTON_RELEASED", button);
            last[button] = pressed;
        }
    });
}
