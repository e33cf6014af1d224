#include "simulator/devices/io_channels.h"

#include "simulator/behaviour.h"

static const Behaviour io4_v2("io4_v2", [](SimulatedDevice &device) {
    equip_io_channels(device, device.firmware() >= std::array<uint8_t, 3>{2, 0, 3});
});
