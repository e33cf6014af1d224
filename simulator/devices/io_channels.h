#pragma once

#include "simulator/simulated_device.h"

// Channels that can be inputs or outputs. set("get_value", {...}) simulates a signal at the inputs.
void equip_io_channels(SimulatedDevice &device, bool configuring_ends_monoflop = true);

// Four inputs with changing signals.
void equip_digital_inputs(SimulatedDevice &device);
