#pragma once

#include <QButtonGroup>
#include <QFormLayout>

#include "plugin_system/parts/settings.h"

struct OutputRange {
    QString text;
    int minimum, maximum;
};

// Controls for the voltage or the current of an output, and for its range in the device.
class OutputValue final : public QObject {
public:
    struct Texts {
        QString label, suffix;
    };

    OutputValue(PluginBase &tab, QFormLayout *form, const Access<uint16_t> &access, const Texts &texts,
                const std::vector<OutputRange> &ranges, OnFailure on_failure);

    void set_visible(bool visible);

    QComboBox *range() const { return range_; }
    OutputRange limits() const; // of the selected range, or of all ranges together if none is selected
    void apply_limits();        // only for the control; doesn't change the output
    // Reads the output. If the range doesn't allow the value, the output is set to the nearest limit, since the user
    // has just selected that range.
    void read() { value_->read(); }
    void link(const OutputValue &other) { value_->link(other.value_); }

private:
    void set_limits(const OutputRange &limits);

    const std::vector<OutputRange> ranges_;
    QComboBox *const range_;
    SliderSpin *const control_;
    SettingsGroup<uint16_t> *const value_;
};

struct LinkedOutputDevice {
    struct Ranges {
        uint8_t voltage, current;
    };

    Access<uint16_t> voltage, current; // mV and µA
    Access<bool> enabled;
    Access<Ranges> ranges;
};

template <class Dev> LinkedOutputDevice make_linked_output_device(const Dev &device, const Access<bool> &enabled) {
    return {access(device, &Dev::get_voltage, &Dev::set_voltage),
            access(device, &Dev::get_current, &Dev::set_current),
            enabled,
            {[device]() -> LinkedOutputDevice::Ranges {
                 const auto [voltage, current] = device.get_configuration();
                 return {voltage, current};
             },
             [device](const auto &ranges) { device.set_configuration(ranges.voltage, ranges.current); }}};
}

// A form for an output that can be set as a voltage or a current. Setting one changes the other in the device.
class LinkedOutput final : public QWidget {
    Q_OBJECT

public:
    struct Texts {
        OutputValue::Texts voltage, current;
    };

    LinkedOutput(PluginBase &tab, const LinkedOutputDevice &device, const Texts &texts, OnFailure on_failure);

    SettingsGroup<bool> *enabled() const { return enabled_; }

signals:
    // The limits of the value that the user sets. unit is " mV" or " µA".
    void limits_changed(int minimum, int maximum, const QString &unit);

private:
    void add_ranges(PluginBase &tab, const LinkedOutputDevice &device);
    OutputValue *selected() const; // the visible one; the other is read when it is selected
    void tell_limits();

    QButtonGroup *const kind_;
    OutputValue *voltage_, *current_;
    SettingsGroup<bool> *enabled_;
};
