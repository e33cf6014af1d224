#include "plugin_system/plugins/industrial_dual_analog_in/calibration.h"

#include <cmath>

#include <QGridLayout>

#include "core/numbers.h"
#include "plugin_system/messages.h"
#include "widgets/value_control.h"

void AdcValues::add(const Pair &values) {
    newest_[next_] = values;
    next_ = (next_ + 1) % newest_.size();
}

int64_t AdcValues::sum(size_t channel) const {
    int64_t sum = 0;
    for (const Pair &values : newest_)
        sum += values[channel];
    return sum;
}

Pair AdcValues::mean(int sign) const {
    const auto of_channel = [&](size_t channel) {
        return checked<int32_t>(floor_div<int64_t>(sign * sum(channel), newest_.size()));
    };
    return {of_channel(0), of_channel(1)};
}

std::optional<Pair> AdcValues::gains(const Pair &millivolts, double millivolts_per_count) const {
    constexpr double UNIT_GAIN = 1 << 23;
    Pair gains;
    for (size_t channel = 0; channel < gains.size(); ++channel) {
        const double measured = double(sum(channel)) / double(newest_.size()) * millivolts_per_count;
        const double gain = std::trunc((millivolts[channel] / measured - 1) * UNIT_GAIN);
        // If the measured value is 0, gain is infinite or NaN, which fails this check, too.
        if (!(gain >= std::numeric_limits<int32_t>::min() && gain <= std::numeric_limits<int32_t>::max()))
            return {};
        gains[channel] = int32_t(gain);
    }
    return gains;
}

namespace {

using ChannelLabels = std::array<QLabel *, 2>;

void show_values(const ChannelLabels &labels, const Pair &values) {
    for (size_t channel = 0; channel < labels.size(); ++channel)
        labels[channel]->setNum(values[channel]);
}

// Rows with a widget for each channel.
class ChannelRows final : public QWidget {
public:
    ChannelRows() : grid_(new QGridLayout(this)) { grid_->setContentsMargins(0, 0, 0, 0); }

    template <class W> void add(const QString &title, const QStringList &names, const std::array<W *, 2> &widgets) {
        const int row = grid_->rowCount();
        grid_->addWidget(new QLabel(title), row, 0);
        for (int channel = 0; channel < names.size(); ++channel) {
            auto *label = new QLabel(names[channel]);
            label->setBuddy(widgets[channel]);
            grid_->addWidget(label, row, 1 + 2 * channel, Qt::AlignRight);
            grid_->addWidget(named(widgets[channel], QString("%1 %2").arg(title).arg(channel)), row, 2 + 2 * channel);
            grid_->setColumnStretch(2 + 2 * channel, 1);
        }
    }
    ChannelLabels add_values(const QString &title) {
        const ChannelLabels labels = {new QLabel("0"), new QLabel("0")};
        add(title, {"Ch 0:", "Ch 1:"}, labels);
        return labels;
    }

private:
    QGridLayout *const grid_;
};

class AdcCalibration final : public CalibrationDialog {
public:
    AdcCalibration(PluginBase &tab, const AdcDevice &device);

private:
    void add_steps();
    void calibrate_gain();
    void write_registers(const AdcRegisters &registers);

    const AdcDevice device_;
    AdcValues readings_;
    AdcRegisters registers_{};
    const std::array<QSpinBox *, 2> voltages_;
};

AdcCalibration::AdcCalibration(PluginBase &tab, const AdcDevice &device)
    : CalibrationDialog(tab, "Industrial Dual Analog In Calibration", device.set_registers_id),
      device_(device),
      voltages_{number(0, 35000, 0, " mV"), number(0, 35000, 0, " mV")} {
    add_steps();
    auto *values = new ChannelRows;
    const ChannelLabels averages = values->add_values("ADC Value:");
    const ChannelLabels offsets = values->add_values("Offset:");
    const ChannelLabels gains = values->add_values("Gain:");
    add(values);
    add_close_button();

    poll(
        device.read_values,
        [=, this](const Pair &newest) {
            readings_.add(newest);
            show_values(averages, readings_.average());
        },
        100);
    read_back(device.registers.read, [=, this](const AdcRegisters &registers) {
        registers_ = registers;
        show_values(offsets, registers.offset);
        show_values(gains, registers.gain);
    });
}

void AdcCalibration::add_steps() {
    add_text("Step 1: To recalibrate the Quorblet you have to remove the old calibration and then calibrate the offset "
             "first and gain second.")
        ->setWordWrap(true);
    add_step("Remove Old Calibration", [this] { write_registers({}); });

    add_text("Step 2: To calibrate offset connect IN0+, IN0-, IN1+ and IN1- to GND and press \"Calibrate Offset\".")
        ->setWordWrap(true);
    add_step("Calibrate Offset", [this] { write_registers({readings_.offsets(), registers_.gain}); });

    add_text(
        "Step 3: To calibrate gain apply a known voltage to Channel 0 and 1. Enter the known correct voltage below "
        "and press \"Calibrate Gain\".")
        ->setWordWrap(true);
    auto *voltages = new ChannelRows;
    voltages->add("Voltage:", {"Ch 0:", "Ch 1"}, voltages_);
    add(voltages);
    add_step("Calibrate Gain", [this] { calibrate_gain(); });
}

void AdcCalibration::calibrate_gain() {
    const Pair voltages = {voltages_[0]->value(), voltages_[1]->value()};
    const auto gains = readings_.gains(voltages, device_.millivolts_per_count);
    if (!gains)
        return show_error("Failure during Calibration", "Calibration values are not in range.", this);
    write_registers({registers_.offset, *gains});
}

void AdcCalibration::write_registers(const AdcRegisters &registers) {
    write([write = device_.registers.write, registers] { write(registers); });
}

} // namespace

TabDialog *make_adc_calibration(PluginBase &tab, const AdcDevice &device) {
    return new AdcCalibration(tab, device);
}
