#include "simulator/devices/hand.h"

static const Behaviour joystick("joystick", [](SimulatedDevice &device) {
    equip_joystick(device);
    equip_button(device);
});
