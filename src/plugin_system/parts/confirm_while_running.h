#pragma once

#include "plugin_system/plugin_base.h"

// While the tab runs, makes a device confirm a function that has no answer by default, so that errors are noticed.
inline void confirm_while_running(PluginBase &tab, int function_id) {
    const auto set = [device = *tab.api_device(), function_id](bool confirmed) {
        return [=] { device.set_response_expected(function_id, confirmed); };
    };
    QObject::connect(&tab, &PluginBase::started, &tab, set(true));
    QObject::connect(&tab, &PluginBase::stopped, &tab, set(false));
}
