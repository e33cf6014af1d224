#pragma once

#include "simulator/simulated_device.h"

// Like Behaviour, for a kind that also controls the daemon, because it is the computer on which the daemon runs.
class DaemonBehaviour {
public:
    DaemonBehaviour(std::string_view kind, void (*equip)(SimulatedDevice &, Simulator &));

    static void equip(SimulatedDevice &device, Simulator &simulator);
};

// Thrown by a handler to send its answer late, or never.
struct LateAnswer {
    json answer;
    milliseconds delay; // milliseconds::max() for never
};
