#pragma once

#include "simulator/simulated_device.h"

// As Behaviour, for a kind that has a say in the daemon itself, because it is the computer on which the daemon runs.
class DaemonBehaviour {
public:
    DaemonBehaviour(std::string_view kind, void (*equip)(SimulatedDevice &, Simulator &));

    static void equip(SimulatedDevice &device, Simulator &simulator);
};

// Thrown by a handler whose answer comes late, or never.
struct LateAnswer {
    json answer;
    milliseconds delay; // milliseconds::max() for never
};
