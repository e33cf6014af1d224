#pragma once

#include "plugin_system/settings.h"

// What the LED of a channel shows. The setting is read when the tab starts, and written back if it differs from what
// the control shows. The caller places the control:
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
