#include "simulator/devices/hand.h"

static const Behaviour rotary_encoder("rotary_encoder", [](SimulatedDevice &device) {
    equip_encoder(device);
    equip_button(device, device.firmware() < std::array<uint8_t, 3>{2, 0, 2});
});
