#pragma once

#include "plugin_system/parts/channel_grid.h"
#include "plugin_system/parts/control_rows.h"

// Makes a selector for what a channel's LED shows. It is filled when the tab starts. If that changes the selection, the
// value is written back. Tabs place it:
//
//     form->addRow("LED Config:", channel_led(tab, device, 0));
template <class Dev>
QComboBox *channel_led(PluginBase &tab, const Dev &device, int channel,
                       const QStringList &items = {"Off", "On", "Heartbeat", "Channel Status"}) {
    QComboBox *control = named(choice(items), QString("LED Config %1").arg(channel));
    auto *setting = new SettingsGroup<uint8_t>(
        tab, access(device, &Dev::get_channel_led_config, &Dev::set_channel_led_config, channel), {},
        {.write_back = WriteBack::changed});
    setting->add({}, control);
    return control;
}

// An LED that can also show the value of its channel or output, relative to a threshold or between two limits.
template <class Status> struct LedAccess {
    Access<uint8_t> config;
    Access<Status> status; // config, min and max
};

struct LedOptions {
    QString state_text = "Show Channel Status";
    SettingsOptions config, status;
};

template <class Status> struct LedSettings {
    SettingsGroup<uint8_t> *config;
    SettingsGroup<Status> *status;
};

constexpr uint8_t LED_SHOWS_STATE = 3;

// The status controls are enabled only while the LED shows the state.
template <class Status>
LedSettings<Status> add_led(PluginBase &tab, const Place &place, const LedAccess<Status> &led, const ValueControl &min,
                            const ValueControl &max, const LedOptions &options = {}) {
    SettingsOptions status_options = options.status;
    status_options.when = WriteWhen::each_step;
    auto *config = new SettingsGroup<uint8_t>(tab, led.config, place, options.config);
    auto *status = new SettingsGroup<Status>(tab, led.status, place, status_options);
    config->add("LED Config:", choice({"Off", "On", "Show Heartbeat", options.state_text}));
    status->add("LED Status Config:", &Status::config, choice({"Threshold", "Intensity"}))
        ->add("Min:", &Status::min, min)
        ->add("Max:", &Status::max, max);
    config->enable_if(status->widgets(), [](uint8_t shown) { return shown == LED_SHOWS_STATE; });
    return {config, status};
}

// Adds the LED controls of a device with two channels.
template <class Dev, class MakeLimit>
void add_channel_leds(ControlRows &rows, const Dev &device, MakeLimit make_limit, const LedOptions &options = {}) {
    auto *grid = new ChannelGrid;
    for (int channel = 0; channel < 2; ++channel) {
        using Status = typename Dev::ChannelLEDStatusConfig;
        const LedAccess<Status> led{
            access(device, &Dev::get_channel_led_config, &Dev::set_channel_led_config, channel),
            access(device, &Dev::get_channel_led_status_config, &Dev::set_channel_led_status_config, channel)};
        add_led(rows.tab, grid->add_channel(), led, make_limit(), make_limit(), options);
    }
    rows.add_row(grid);
}
