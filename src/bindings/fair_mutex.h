#pragma once

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <utility>
#include <vector>

// A mutex that threads get in the order in which they asked for it. With a std::mutex, a thread that unlocks it and
// locks it again at once would overtake the waiting threads, which have to wake up first.
class FairMutex {
public:
    // Set by threads that the user may be waiting for. They overtake threads that only poll, but each of these lets
    // only one thread pass, so that polling still gets every second turn.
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
        next.changed.notify_one(); // before unlocking: afterwards the waiter may be destroyed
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
