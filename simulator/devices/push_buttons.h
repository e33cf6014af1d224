#pragma once

#include "simulator/behaviour.h"

// Two buttons with a light each. Press the left one with set("get_button_state", {0, 1}).
inline void equip_push_buttons(SimulatedDevice &device, std::function<bool()> reports = [] { return true; }) {
    device.set("get_button_state", {1, 1}); // released
    device.on("set_selected_led_state", [&](const json &led) {
        device.store("get_led_state", {{led["led"] == 0 ? "led_l" : "led_r", led["state"]}});
    });
    device.on_change("get_button_state", [&device, reports, last = device.get("get_button_state")]() mutable {
        json buttons = device.get("get_button_state"), lights = device.get("get_led_state");
        for (auto [button, light] : {std::pair("button_l", "led_l"), std::pair("button_r", "led_r")}) {
            // In the states 0 and 1, the button toggles its light.
            if (last[button] == 1 && buttons[button] == 0 && lights[light] < 2)
                lights[light] = 1 - lights[light].get<int>();
        }
        last = buttons;
        device.store("get_led_state", lights);
        if (reports())
            device.callback("CALLBACK_STATE_CHANGED",
                            {buttons["button_l"], buttons["button_r"], lights["led_l"], lights["led_r"]});
    });
}
