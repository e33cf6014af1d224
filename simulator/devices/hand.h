#pragma once

#include "simulator/behaviour.h"

// A hand that moves buttons, joysticks and knobs, until a test sets their position.

inline bool is_button_held(const SimulatedDevice &device) {
    return std::fmod(device.seconds(), 6) > 5;
}

// Reports when the button is pressed and released. Old firmware returns the inverted state from is_pressed().
inline void equip_button(SimulatedDevice &device, bool inverted = false) {
    device.live("is_pressed", [&device, inverted] { return is_button_held(device) != inverted; });
    device.every("button", 20ms, [&device, last = device.get("is_pressed"), inverted]() mutable {
        const json pressed = device.get("is_pressed");
        if (pressed != std::exchange(last, pressed))
            device.callback(pressed != inverted ? "CALLBACK_PRESSED" : "CALLBACK_RELEASED");
    });
}

inline void equip_joystick(SimulatedDevice &device) {
    struct Point {
        double x = 0, y = 0;
    };
    const auto push = [&device] { return Point{70 * wave(device, 5s), 70 * wave(device, 4s, 0.2)}; };
    auto zero = std::make_shared<Point>();
    device.live("get_position", [push, zero] {
        const Point at = push();
        return json{std::clamp(at.x - zero->x, -100.0, 100.0), std::clamp(at.y - zero->y, -100.0, 100.0)};
    });
    device.on("calibrate", [push, zero] { *zero = push(); });
}

// Moves between minimum and maximum.
inline void equip_poti(SimulatedDevice &device, double minimum, double maximum) {
    device.live("get_position",
                [&device, minimum, maximum] { return minimum + (maximum - minimum) * (1 + wave(device, 7s)) / 2; });
}

// First-generation devices also provide the reading of their analog-to-digital converter.
inline void equip_analog_poti(SimulatedDevice &device, double minimum, double maximum) {
    equip_poti(device, minimum, maximum);
    device.live("get_analog_value", [&device, minimum, maximum] {
        return 4095 * (device.get("get_position").get<double>() - minimum) / (maximum - minimum);
    });
}

inline void equip_encoder(SimulatedDevice &device) {
    auto by_hand = std::make_shared<bool>(false);
    device.every("hand", 50ms, [&device, by_hand, last = 0L]() mutable {
        const long turned = std::lround(30 * wave(device, 15s)), steps = turned - std::exchange(last, turned);
        *by_hand = true;
        if (steps != 0)
            device.store("get_count", device.get("get_count", false).get<int64_t>() + steps, false);
        *by_hand = false;
    });
    device.on_change("get_count", [&device, by_hand] {
        if (!*by_hand && device.get("get_count", false) != 0) // 0 comes from a read with reset
            device.cancel("hand");
    });
}
