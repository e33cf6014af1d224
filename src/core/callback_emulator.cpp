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

// What the GUI thread and one polling thread share. A later start gets a new one, so an old thread that is
// still inside a getter can't deliver into the new run.
struct CallbackEmulator::Polling {
    void set_period(std::chrono::milliseconds period) {
        {
            const std::lock_guard lock(mutex);
            new_period = period;
        }
        changed.notify_one();
    }

    void stop() {
        {
            const std::lock_guard lock(mutex);
            enabled = false;
        }
        changed.notify_one();
    }

    // Waits until the next call is due; false ends the thread.
    bool wait() {
        std::unique_lock lock(mutex);
        changed.wait_until(lock, last_call + period, [this] { return new_period || !enabled; });
        period = std::exchange(new_period, std::nullopt).value_or(period);
        last_call = Clock::now();
        return enabled;
    }

    std::mutex mutex;
    std::condition_variable changed;
    std::optional<std::chrono::milliseconds> new_period;
    std::atomic<bool> enabled = true;
    std::atomic<bool> ended = false;
    std::thread thread;

    std::chrono::milliseconds period{0}; // these two belong to the polling thread
    Clock::time_point last_call = Clock::now();
};

// The threads that have not been joined yet, among them those that only finish their last call.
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
    if (milliseconds == 0) {
        if (polling_)
            polling_->stop();
        polling_.reset();
        return;
    }
    const std::chrono::milliseconds period(milliseconds);
    if (polling_) {
        polling_->set_period(period);
        return;
    }

    join_ended();
    polling_ = std::make_shared<Polling>();
    polling_->set_period(period);
    polling_->thread = start_thread(
        "polling", [polling = polling_, self = QPointer<QObject>(this), call = call_, log = log_failure_]() mutable {
            while (polling->wait()) {
                std::function<void()> outcome;
                try {
                    outcome = call.run();
                } catch (...) {
                    const Failure failure = Failure::current();
                    if (log && polling->enabled)
                        qCritical("Error while getting callback result\n%s", qUtf8Printable(failure.report()));
                    outcome = [on_error = call.on_error, failure] { on_error(failure); };
                }
                deliver(self, [polling, outcome = std::move(outcome)] {
                    if (polling->enabled)
                        outcome();
                });
            }
            deliver(nullptr, [call = std::move(call)] {}); // what the callbacks hold ends in the GUI thread
            polling->ended = true;
        });
    threads().push_back(polling_);
}

void CallbackEmulator::join_all() {
    for (const auto &polling : threads())
        polling->stop();
    for (const auto &polling : threads())
        polling->thread.join();
    threads().clear();
}
