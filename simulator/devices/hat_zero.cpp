#include "simulator/behaviour.h"

static const Behaviour hat_zero("hat_zero", [](SimulatedDevice &device) {
    device.live("get_usb_voltage", [&] { return 5'060 + 30 * wave(device, 20s); });
});
