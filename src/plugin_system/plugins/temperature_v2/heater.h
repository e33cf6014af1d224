#pragma once

#include "plugin_system/parts/measuring_panel.h"

// Adds a check box for the heater, which serves to test a climate sensor.
template <class Dev> void add_heater(MeasuringPanel &panel, const Dev &device) {
    static_assert(Dev::HEATER_CONFIG_DISABLED == 0 && Dev::HEATER_CONFIG_ENABLED == 1);
    panel
        .add_settings(access(device, &Dev::get_heater_configuration, &Dev::set_heater_configuration),
                      {.write_back = WriteBack::changed})
        ->add({}, flag("Enable Heater"));
    panel.center_controls();
}
