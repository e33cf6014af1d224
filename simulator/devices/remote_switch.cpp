#include "simulator/devices/transmitter.h"

static const Behaviour remote_switch("remote_switch", [](SimulatedDevice &device) {
    equip_transmitter(device,
                      {"switch_socket", "switch_socket_a", "switch_socket_b", "dim_socket_b", "switch_socket_c"});
});
