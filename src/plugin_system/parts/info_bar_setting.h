#pragma once

#include <QScopedValueRollback>

#include "plugin_system/parts/question.h"

// A setting of the device that the user chooses in the info bar. Showing what the device has may write it back; since
// nobody has asked for that, its failure only counts.
class InfoBarSetting {
public:
    explicit InfoBarSetting(PluginBase &tab) : tab_(tab), present_(tab) {}

    template <class G, class R> void read(G getter, R show) {
        present_.ask(getter, [this, show](auto value) {
            const QScopedValueRollback showing(showing_, true);
            show(value);
        });
    }

    template <class F> void write(F call) {
        if (!showing_)
            present_.drop(); // or a late answer would undo the choice
        tab_.queue(call, Ignore{}, showing_ ? OnFailure::count : OnFailure::report);
    }

private:
    PluginBase &tab_;
    Question present_;
    bool showing_ = false;
};
