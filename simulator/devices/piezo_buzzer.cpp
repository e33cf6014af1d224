#include "simulator/devices/sounds.h"

static const Behaviour piezo_buzzer("piezo_buzzer", [](SimulatedDevice &device) {
    device.on("beep", [&](const json &duration) { play_sound(device, "beep", duration, "CALLBACK_BEEP_FINISHED"); });
    device.on("morse_code", [&](const json &code) { play_morse_code(device, code); });
});
