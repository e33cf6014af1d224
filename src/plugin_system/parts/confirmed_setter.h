#pragma once

#include "plugin_system/plugin_base.h"

// While the tab runs, makes a device confirm a function that has no answer by default, so that errors are noticed:
// new ConfirmedSetter(tab, device.FUNCTION_WRITE_LINE).
class ConfirmedSetter : public QObject {
public:
    ConfirmedSetter(PluginBase &tab, int function_id) : QObject(&tab) {
        connect(&tab, &PluginBase::started, this, [this, function_id, device = *tab.api_device()] {
            confirmed_before_ = device.get_response_expected(function_id);
            device.set_response_expected(function_id, true);
        });
        connect(&tab, &PluginBase::stopped, this, [this, function_id, device = *tab.api_device()] {
            device.set_response_expected(function_id, confirmed_before_);
        });
    }

private:
    bool confirmed_before_ = false;
};
