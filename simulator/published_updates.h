#pragma once

#include "simulator/download_server.h"
#include "simulator/simulator.h"

// Publishes a newer firmware for each kind of device that is plugged in now, and one for WIFI 2.0 extensions.
void publish_updates(DownloadServer &server, Simulator &simulator);

// Returns the published file for this firmware of the device: an archive for modules with their own processor.
std::string firmware_file(const SimulatedDevice &device, const std::array<uint8_t, 3> &version);
