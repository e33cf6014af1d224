#pragma once

#include "plugin_system/plugin_base.h"

// Adds selectors for the LEDs of a device on a bus. errors are the additional items for the error LED.
template <class Dev> void add_bus_leds(PluginBase &tab, const Dev &device, const QStringList &errors = {"Show Error"}) {
    PluginBase::Choices communication = {{"Off", 0}, {"On", 1}, {"Show Heartbeat", 2}}, error = communication;
    communication.emplace_back("Show Com", 3);
    for (const QString &text : errors)
        error.emplace_back(text, int(error.size()));
    tab.add_choice(
        1, "Com LED:", communication, [device] { return device.get_communication_led_config(); },
        [device](int config) { device.set_communication_led_config(config); });
    tab.add_choice(
        1, "Error LED:", error, [device] { return device.get_error_led_config(); },
        [device](int config) { device.set_error_led_config(config); });
}
