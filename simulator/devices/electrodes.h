#pragma once

#include "simulator/behaviour.h"

// Two fingers that move over twelve electrodes with a proximity sensor. Disabled inputs detect nothing.
constexpr int ELECTRODES = 12, PROXIMITY = ELECTRODES;
constexpr int EVERY_INPUT = (1 << (ELECTRODES + 1)) - 1;

inline int get_touched(const SimulatedDevice &device) {
    int touched = 0;
    for (const double finger : {wave(device, 9s), wave(device, 13s, 0.4)}) {
        const int electrode = int(std::lround((finger + 1) * 10)) - 4; // often outside of them
        if (electrode >= 0 && electrode < ELECTRODES)
            touched |= 1 << electrode | 1 << PROXIMITY;
    }
    return touched;
}
