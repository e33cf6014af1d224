#include "simulator/devices/hand.h"

static const Behaviour joystick_v2("joystick_v2", [](SimulatedDevice &device) {
    equip_joystick(device);
    device.live("is_pressed", [&] { return is_button_held(device); });
});
