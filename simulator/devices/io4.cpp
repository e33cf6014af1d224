#include "simulator/devices/mask_counters.h"
#include "simulator/devices/pins.h"

static const Behaviour io4("io4", [](SimulatedDevice &device) {
    equip_pins(device, 4, "value");
    equip_mask_counters(device, 4);
});
