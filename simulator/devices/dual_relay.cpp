#include "simulator/devices/monoflops.h"

static const Behaviour dual_relay("dual_relay", [](SimulatedDevice &device) {
    equip_monoflops(
        device, [&](int relay, bool on) { device.store("get_state", {{"relay" + std::to_string(relay), on}}); },
        "relay", "state");
    device.on("set_state", [&] {
        device.cancel(monoflop_timer(1));
        device.cancel(monoflop_timer(2));
    });
});
