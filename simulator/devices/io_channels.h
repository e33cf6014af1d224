#pragma once

#include "simulator/simulated_device.h"

// Channels that are inputs or outputs. set("get_value", {...}) changes the levels, as a signal at the inputs would.
void equip_io_channels(SimulatedDevice &device, bool configuring_ends_monoflop = true);

// Four channels that are inputs only, with signals that come and go.
void equip_digital_inputs(SimulatedDevice &device);
