#pragma once

#include <array>
#include <optional>

#include "plugin_system/parts/access.h"
#include "plugin_system/parts/calibration_dialog.h"

using Pair = std::array<int32_t, 2>; // a value for each channel

// The newest ten readings of both channels. What hasn't been read yet counts as 0.
class AdcValues {
public:
    void add(const Pair &values);
    Pair average() const { return mean(1); } // rounded down
    Pair offsets() const { return mean(-1); }
    // By which the averages become these voltages. Nothing if the converter can't keep such gains.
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
    int set_registers_id; // of the function
    double millivolts_per_count;
};

TabDialog *make_adc_calibration(PluginBase &tab, const AdcDevice &device);
