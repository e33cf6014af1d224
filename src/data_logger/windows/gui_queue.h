#pragma once

#include <functional>
#include <iterator>
#include <memory>
#include <mutex>
#include <vector>

#include "core/deliver.h"

// Brings items from any thread to a window, all that have come meanwhile at once: a thousand a second then cost the GUI
// thread no more than a few turns.
template <class T> class GuiQueue {
public:
    // Made in the GUI thread. Nothing is shown once context is gone.
    GuiQueue(QObject *context, std::function<void(std::vector<T>)> show)
        : context_(context), state_(std::make_shared<State>()), show_(std::move(show)) {}

    void add(T item) {
        std::lock_guard lock(state_->mutex);
        state_->items.push_back(std::move(item));
        if (state_->items.size() > 1)
            return; // the first one has called for it
        deliver(context_, [state = state_, show = show_] {
            std::unique_lock lock(state->mutex);
            std::vector<T> items = std::exchange(state->items, {});
            lock.unlock();
            show(std::move(items));
        });
    }

private:
    struct State {
        std::mutex mutex;
        std::vector<T> items;
    };

    const QPointer<QObject> context_;
    const std::shared_ptr<State> state_;
    const std::function<void(std::vector<T>)> show_;
};
