#pragma once

#include <memory>

#include "plugin_system/plugin_base.h"

// A value that a tab reads from its device. ask() drops the answer to an earlier ask(), and retries after a failure:
//
//     states_.ask(device.read, [this](const std::vector<bool> &states) { show(states); });
class Question {
public:
    explicit Question(PluginBase &tab) : tab_(tab) {}

    template <class G, class R> void ask(G getter, R on_answer) {
        asked_ = std::make_unique<QObject>(); // drops the previous question
        const auto take_answer = [=, this](const auto &answer) {
            asked_.reset();
            on_answer(answer);
        };
        tab_.read_for(asked_.get(), getter, take_answer, OnFailure::count, [=, this] {
            // A stopped tab asks again when it starts.
            QTimer::singleShot(1000, asked_.get(), [=, this] {
                if (tab_.is_started())
                    ask(getter, on_answer);
            });
        });
    }
    void drop() { asked_.reset(); }
    bool is_pending() const { return asked_ != nullptr; }

private:
    PluginBase &tab_;
    std::unique_ptr<QObject> asked_;
};
