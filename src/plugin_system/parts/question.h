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

// Reads a value each time the tab starts, for values that the device later reports in callbacks.
template <class G, class R> void read_at_start(PluginBase &tab, G getter, R on_answer) {
    const auto question = std::make_shared<Question>(tab);
    const auto ask = [=] { question->ask(getter, on_answer); };
    QObject::connect(&tab, &PluginBase::started, &tab, ask);
    // An answer that arrives together with a callback may be handled after it, although it is older.
    QObject::connect(&tab, &PluginBase::reported, &tab, [=, &tab] {
        if (question->is_pending() && tab.is_started())
            ask();
    });
}
