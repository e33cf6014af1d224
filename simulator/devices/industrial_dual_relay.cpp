#include "monoflops.h"

static const Behaviour industrial_dual_relay("industrial_dual_relay", [](SimulatedDevice &device) {
    equip_monoflops(device, [&](int channel, bool value) {
        device.store("get_value", {{"channel" + std::to_string(channel), value}});
    });
    device.on("set_value", [&] {
        device.cancel("monoflop 0");
        device.cancel("monoflop 1");
    });
});
