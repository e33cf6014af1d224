#pragma once

#include "plugin_system/measuring_panel.h"

// The heater with which a climate sensor can be tested.
template <class Dev> void add_heater(MeasuringPanel &panel, const Dev &device) {
    panel.add_settings(
        {flag("Enable Heater")}, [device] { return Values{device.get_heater_configuration()}; },
        [device](const Values &v) {
            device.set_heater_configuration(v[0] ? Dev::HEATER_CONFIG_ENABLED : Dev::HEATER_CONFIG_DISABLED);
        },
        {.echo = Echo::on_change});
    panel.center_controls();
}
