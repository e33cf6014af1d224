#pragma once

#include <condition_variable>
#include <mutex>
#include <utility>
#include <vector>

// Lets everybody in in the order in which they came. A std::mutex would go to the thread that leaves it and comes back
// at once, before those that wait have woken up.
class FairMutex {
public:
    void lock() {
        std::unique_lock lock(mutex_);
        if (!std::exchange(locked_, true))
            return;
        Waiter self;
        waiters_.push_back(&self);
        self.changed.wait(lock, [&self] { return self.has_turn; });
    }

    void unlock() {
        std::lock_guard lock(mutex_);
        locked_ = !waiters_.empty();
        if (!locked_)
            return;
        Waiter &next = *waiters_.front();
        waiters_.erase(waiters_.begin());
        next.has_turn = true;
        next.changed.notify_one(); // not after the lock: by then the waiter may be gone
    }

private:
    struct Waiter {
        std::condition_variable changed;
        bool has_turn = false;
    };

    std::mutex mutex_;
    bool locked_ = false;
    std::vector<Waiter *> waiters_;
};
