#pragma once

#include <QScopedValueRollback>

#include "plugin_system/parts/question.h"

// A device setting in the info bar. Showing a value that was read may write it back. If that fails, it is only counted,
// since the user didn't request it.
class InfoBarSetting {
public:
    explicit InfoBarSetting(PluginBase &tab) : tab_(tab), device_value_(tab) {}

    template <class G, class R> void read(G getter, R show) {
        device_value_.ask(getter, [this, show](auto value) {
            const QScopedValueRollback showing(showing_, true);
            show(value);
        });
    }

    template <class F> void write(F call) {
        if (!showing_)
            device_value_.drop(); // a stale answer would undo the choice
        tab_.queue(call, Ignore{}, showing_ ? OnFailure::count : OnFailure::report);
    }

private:
    PluginBase &tab_;
    Question device_value_;
    bool showing_ = false;
};
