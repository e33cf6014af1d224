#pragma once

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <utility>
#include <vector>

// Lets everybody in in the order in which they came. A std::mutex would go to the thread that leaves it and comes back
// at once, before those that wait have woken up.
class FairMutex {
public:
    // Set by a thread for whose calls somebody waits. Each of the others, who only ask again and again, lets one such
    // thread pass, so that they still get every second turn.
    static inline thread_local bool goes_first = false;

    void lock() {
        std::unique_lock lock(mutex_);
        if (!std::exchange(locked_, true))
            return;
        Waiter self{.lets_pass = !goes_first};
        auto place = waiters_.end();
        if (goes_first)
            place = std::ranges::find(waiters_, true, &Waiter::lets_pass);
        if (place != waiters_.end())
            (*place)->lets_pass = false;
        waiters_.insert(place, &self);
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
        bool lets_pass;
        std::condition_variable changed{};
        bool has_turn = false;
    };

    std::mutex mutex_;
    bool locked_ = false;
    std::vector<Waiter *> waiters_;
};
