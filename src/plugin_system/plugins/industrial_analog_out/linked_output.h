#pragma once

#include <QButtonGroup>
#include <QFormLayout>

#include "plugin_system/parts/settings.h"

struct OutputRange {
    QString text;
    int minimum, maximum;
};

// The voltage or the current of an output, and the range that the device has for it.
class OutputValue final : public QObject {
public:
    struct Texts {
        QString label, suffix;
    };

    OutputValue(PluginBase &tab, QFormLayout *form, const Access<uint16_t> &access, const Texts &texts,
                const std::vector<OutputRange> &ranges, OnFailure on_failure);

    void set_visible(bool visible);

    QComboBox *range() const { return range_; }
    OutputRange limits() const; // those of all ranges together if none is selected
    void apply_limits();        // to the control, without changing the output
    // Shows what the device puts out. What the range doesn't allow is set to the nearest limit: the user has just
    // selected that range.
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

// A form for an output that gives a voltage and a current. In the device each of them changes the other; the user sets
// one.
class LinkedOutput final : public QWidget {
    Q_OBJECT

public:
    struct Texts {
        OutputValue::Texts voltage, current;
    };

    LinkedOutput(PluginBase &tab, const LinkedOutputDevice &device, const Texts &texts, OnFailure on_failure);

    SettingsGroup<bool> *enabled() const { return enabled_; }

signals:
    // Of the value that the user sets. Units are " mV" and " µA".
    void limits_changed(int minimum, int maximum, const QString &unit);

private:
    void add_ranges(PluginBase &tab, const LinkedOutputDevice &device);
    OutputValue *selected() const; // the other one is read when it is selected
    void tell_limits();

    QButtonGroup *const kind_;
    OutputValue *voltage_, *current_;
    SettingsGroup<bool> *enabled_;
};
