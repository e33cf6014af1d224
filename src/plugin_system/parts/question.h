#pragma once

#include <memory>

#include "plugin_system/plugin_base.h"

// What a tab has to know of its device. Only the answer to the last question counts, and one that was lost is asked for
// again:
//
//     states_.ask(device.read, [this](const std::vector<bool> &states) { show(states); });
class Question {
public:
    explicit Question(PluginBase &tab) : tab_(tab) {}

    template <class G, class R> void ask(G getter, R on_answer) {
        asked_ = std::make_unique<QObject>(); // what was asked before ends with its own
        const auto take_answer = [=, this](const auto &answer) {
            asked_.reset();
            on_answer(answer);
        };
        tab_.read_for(asked_.get(), getter, take_answer, OnFailure::count, [=, this] {
            // A tab that has been left asks when it starts again.
            QTimer::singleShot(1000, asked_.get(), [=, this] {
                if (tab_.is_started())
                    ask(getter, on_answer);
            });
        });
    }
    void drop() { asked_.reset(); }
    bool is_open() const { return asked_ != nullptr; } // the answer is still to come

private:
    PluginBase &tab_;
    std::unique_ptr<QObject> asked_;
};
