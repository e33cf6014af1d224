#pragma once

#include "core/bits.h"
#include "plugin_system/plugins/io16/pin_panel.h"

// Converts configurations of the first generation, which reports a mask of the inputs and one of the values.
template <class Masks> std::vector<PinDevice::Configuration> to_pins(const Masks &masks, int count) {
    std::vector<PinDevice::Configuration> pins;
    for (int i = 0; i < count; ++i)
        pins.push_back({bool(masks.direction_mask >> i & 1), bool(masks.value_mask >> i & 1)});
    return pins;
}

inline char direction(const PinDevice::Configuration &configuration) {
    return configuration.input ? 'i' : 'o';
}
