#include "simulator/devices/mask_counters.h"
#include "simulator/devices/module_group.h"

// Changing signals at all inputs of the group.
static const Behaviour industrial_digital_in_4("industrial_digital_in_4", [](SimulatedDevice &device) {
    equip_module_group(device);
    equip_mask_counters(device, 16);
    device.live("get_value", [&] {
        int mask = 0;
        for (int channel = 0; channel < 16; ++channel) {
            if (is_served(device, channel) && wave(device, 4s, channel / 16.0) > 0)
                mask |= 1 << channel;
        }
        return mask;
    });
});
