#pragma once

#include "simulator/behaviour.h"

constexpr uint32_t ENDLESS = UINT32_MAX;

// Replaces the current sound, and calls back when the time is over. A time of 0 only ends the current one.
inline void play_sound(SimulatedDevice &device, const std::string &sound, uint32_t time_ms,
                       const std::string &callback) {
    device.cancel(sound);
    if (time_ms != ENDLESS)
        device.after(sound, milliseconds(time_ms), [=, &device] { device.callback(callback); });
}

inline void play_morse_code(SimulatedDevice &device, const std::string &code) {
    int units = 0;
    for (const char c : code)
        units += c == '.' ? 2 : c == '-' ? 4 : c == ' ' ? 2 : 0;
    play_sound(device, "morse code", 20 * units, "CALLBACK_MORSE_CODE_FINISHED");
}
