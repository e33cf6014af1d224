#pragma once

#include <array>
#include <optional>

#include "plugin_system/parts/access.h"
#include "plugin_system/parts/calibration_dialog.h"

using Pair = std::array<int32_t, 2>; // one value per channel

// The latest ten readings of both channels. Missing ones count as 0.
class AdcValues {
public:
    void add(const Pair &values);
    Pair average() const { return mean(1); } // rounded down
    Pair offsets() const { return mean(-1); }
    // Returns the gains that turn the averages into these voltages, or nothing if they exceed the converter's range.
    std::optional<Pair> gains(const Pair &millivolts, double millivolts_per_count) const;

private:
    int64_t sum(size_t channel) const;
    Pair mean(int sign) const;

    std::array<Pair, 10> newest_{};
    size_t next_ = 0;
};

// The converter adds the offset to a reading and multiplies by 1 + gain / 2^23.
struct AdcRegisters {
    Pair offset, gain;
};

struct AdcDevice {
    std::function<Pair()> read_values;
    Access<AdcRegisters> registers;
    int set_registers_id; // ID of the setter
    double millivolts_per_count;
};

TabDialog *make_adc_calibration(PluginBase &tab, const AdcDevice &device);
