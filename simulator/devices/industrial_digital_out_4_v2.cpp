#include "simulator/devices/relays.h"

static const Behaviour industrial_digital_out_4_v2("industrial_digital_out_4_v2", [](SimulatedDevice &device) {
    equip_four_outputs(device);
    // With old firmware, this doesn't cancel a running monoflop, which still inverts the output later.
    if (device.firmware() < std::array<uint8_t, 3>{2, 0, 1})
        device.on("set_selected_value",
                  [&](const json &request) { write_level(device, request["channel"], request["value"]); });
});
