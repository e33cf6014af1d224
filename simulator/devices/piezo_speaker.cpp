#include "simulator/devices/sounds.h"

static const Behaviour piezo_speaker("piezo_speaker", [](SimulatedDevice &device) {
    device.set("calibrate", true);
    device.on("beep",
              [&](const json &beep) { play_sound(device, "beep", beep["duration"], "CALLBACK_BEEP_FINISHED"); });
    device.on("morse_code", [&](const json &request) { play_morse_code(device, request["morse"]); });
});
