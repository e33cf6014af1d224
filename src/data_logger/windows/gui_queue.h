#pragma once

#include <functional>
#include <iterator>
#include <memory>
#include <mutex>
#include <vector>

#include <QTimer>

#include "core/deliver.h"
#include "core/failure.h"

// Passes items from any thread to the GUI thread, in batches at most every 100 ms: painting each item separately would
// keep a small computer busy.
template <class T> class GuiQueue {
public:
    // Must be created in the GUI thread. Items are dropped once context is destroyed.
    GuiQueue(QObject *context, std::function<void(std::vector<T>)> show)
        : context_(context), state_(std::make_shared<State>()), show_(std::move(show)) {}

    void add(T item) {
        std::lock_guard lock(state_->mutex);
        state_->items.push_back(std::move(item));
        if (state_->items.size() > 1)
            return; // the first item has scheduled the delivery
        deliver(context_,
                [*this] { QTimer::singleShot(INTERVAL_MS, context_, [*this] { guard([this] { show(); }); }); });
    }

private:
    static constexpr int INTERVAL_MS = 100;

    void show() const {
        std::unique_lock lock(state_->mutex);
        std::vector<T> items = std::exchange(state_->items, {});
        lock.unlock();
        show_(std::move(items));
    }

    struct State {
        std::mutex mutex;
        std::vector<T> items;
    };

    const QPointer<QObject> context_;
    const std::shared_ptr<State> state_;
    const std::function<void(std::vector<T>)> show_;
};
