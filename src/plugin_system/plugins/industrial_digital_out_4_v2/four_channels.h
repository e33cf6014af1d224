#pragma once

#include "plugin_system/parts/channel_led.h"
#include "plugin_system/parts/control_rows.h"
#include "plugin_system/parts/switched_outputs.h"

// A table of a device's four channels, each with a picture, a value and the setting of its LED.
class FourChannels {
public:
    FourChannels(ControlRows &panel, const QString &value_title);

    void add(QWidget *picture, QWidget *value, QWidget *led_config);

private:
    void add_row(const std::array<QWidget *, 4> &cells);

    QGridLayout *const grid_;
    int rows_ = 0;
};

// Adds such a table for outputs and, below it, their monoflops.
void build_four_outputs(ControlRows &panel, const OutputDevice &device, const QString &value_title,
                        const StatePicture::Files &pictures, const std::array<QComboBox *, 4> &led_configs);

template <class Dev> std::array<QComboBox *, 4> four_channel_leds(PluginBase &tab, const Dev &device) {
    return {channel_led(tab, device, 0), channel_led(tab, device, 1), channel_led(tab, device, 2),
            channel_led(tab, device, 3)};
}

template <class Dev> OutputDevice four_outputs(const Dev &device) {
    return {
        .read =
            [device] {
                const auto value = device.get_value();
                return std::vector<bool>(value.begin(), value.end());
            },
        .write = [device](int channel, bool on) { device.set_selected_value(channel, on); },
        .monoflop = channel_monoflop(device),
    };
}
