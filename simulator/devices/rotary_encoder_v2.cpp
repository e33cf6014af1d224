#include "simulator/devices/hand.h"

static const Behaviour rotary_encoder_v2("rotary_encoder_v2", [](SimulatedDevice &device) {
    equip_encoder(device);
    equip_button(device);
});
