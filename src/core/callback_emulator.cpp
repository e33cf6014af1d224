#include "core/callback_emulator.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <optional>
#include <stdexcept>
#include <thread>
#include <vector>

#include <QPointer>

#include "core/deliver.h"

using Clock = std::chrono::steady_clock;

// State shared by the GUI thread and one polling thread. If polling restarts while the thread is still inside the
// getter, the thread is reused, so that a silent device never blocks more than one.
struct CallbackEmulator::Polling {
    // Returns false if the thread has ended. A period of 0 ends it.
    bool set_period(std::chrono::milliseconds new_period) {
        const std::lock_guard lock(mutex);
        if (ended)
            return false;
        if (new_period.count() == 0)
            ++run;
        period = new_period;
        is_due = true;
        changed.notify_one();
        return true;
    }

    // Blocks until the next call is due. Returns the current run, or nothing if the thread has to end.
    std::optional<int> wait() {
        std::unique_lock lock(mutex);
        changed.wait_until(lock, last_call + period, [this] { return is_due; });
        is_due = false;
        last_call = Clock::now();
        ended = period.count() == 0;
        return ended ? std::nullopt : std::optional<int>(run);
    }

    std::thread thread;
    std::atomic<int> run = 0; // incremented when polling stops; results of earlier runs are dropped
    std::atomic<bool> ended = false;

private:
    std::mutex mutex;
    std::condition_variable changed;
    std::chrono::milliseconds period{0};
    bool is_due = false;
    Clock::time_point last_call = Clock::now();
};

// Threads not joined yet, including those that are just finishing their last call.
static std::vector<std::shared_ptr<CallbackEmulator::Polling>> &threads() {
    static auto &threads = *new std::vector<std::shared_ptr<CallbackEmulator::Polling>>;
    return threads;
}

int CallbackEmulator::join_ended() {
    return int(std::erase_if(threads(), [](const auto &polling) {
        if (!polling->ended)
            return false;
        polling->thread.join();
        return true;
    }));
}

int CallbackEmulator::thread_count() {
    return int(threads().size());
}

CallbackEmulator::~CallbackEmulator() {
    set_period(0);
}

void CallbackEmulator::set_period(int milliseconds) {
    if (milliseconds < 0)
        throw std::invalid_argument("A period can't be negative");
    const std::chrono::milliseconds period(milliseconds);
    if ((polling_ && polling_->set_period(period)) || milliseconds == 0)
        return;

    join_ended();
    polling_ = std::make_shared<Polling>();
    polling_->set_period(period);
    polling_->thread = start_thread(
        "polling", [polling = polling_, self = QPointer<QObject>(this), call = call_, log = log_failure_]() mutable {
            while (const auto run = polling->wait()) {
                std::function<void()> outcome;
                try {
                    outcome = call.run();
                } catch (...) {
                    const Failure failure = Failure::current();
                    if (log && polling->run == run)
                        qCritical("Error while getting callback result\n%s", qUtf8Printable(failure.report()));
                    outcome = [on_error = call.on_error, failure] { on_error(failure); };
                }
                deliver(self, [polling, run, outcome = std::move(outcome)] {
                    if (polling->run == run)
                        outcome();
                });
            }
            deliver(nullptr, [call = std::move(call)] {}); // destroys the callbacks in the GUI thread
        });
    threads().push_back(polling_);
}

void CallbackEmulator::join_all() {
    for (const auto &polling : threads())
        polling->set_period(std::chrono::milliseconds(0));
    for (const auto &polling : threads())
        polling->thread.join();
    threads().clear();
}
