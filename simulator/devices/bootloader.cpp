#include "simulator/behaviour.h"

// Every module with a co-processor can be switched to its bootloader and back.
static const Behaviour bootloader("", [](SimulatedDevice &device) {
    if (!device.device_class().find_function("set_bootloader_mode"))
        return;
    device.answer("set_bootloader_mode", [&](int mode) {
        enum Status { OK, INVALID_MODE, NO_CHANGE };
        if (mode > 4)
            return INVALID_MODE;
        if (device.get("get_bootloader_mode") == mode)
            return NO_CHANGE;
        device.set("get_bootloader_mode", mode);
        return OK;
    });
});
