#include "core/async_call.h"

#include <algorithm>
#include <compare>
#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>
#include <stdexcept>
#include <thread>
#include <utility>
#include <vector>

#include <QCoreApplication>
#include <QTimer>

#include "bindings/fair_mutex.h"
#include "core/deliver.h"

namespace {

struct AsyncCall {
    QPointer<QObject> context;
    BlockingCall call;
    AsyncOptions options;
    int session_id;
};

// Queues and their threads. Calls, and everything their callbacks captured, are destroyed in the GUI thread.
class AsyncThreads {
public:
    // Never destroyed, so that the destruction order of static objects doesn't matter.
    static AsyncThreads &instance() {
        static AsyncThreads &threads = *new AsyncThreads;
        return threads;
    }

    void start() {
        const std::lock_guard lock(mutex_);
        stopping_ = false;
    }

    void stop() {
        std::unique_lock lock(mutex_);
        stopping_ = true;
        drained_.wait(lock, [this] { return queues_.empty(); });
        join_ended(lock);
    }

    void add(std::shared_ptr<AsyncCall> call) {
        std::unique_lock lock(mutex_);
        if (stopping_)
            return;
        join_ended(lock);
        const Key key{call->options.queue, call->options.can_wait};
        const auto [queue, is_new] = queues_.try_emplace(key);
        queue->second.calls.push_back(std::move(call));
        if (is_new)
            queue->second.thread = start_thread("async calls", [this, key] {
                FairMutex::goes_first = true;
                while (auto call = next_call(key))
                    run(std::move(call));
            });
    }

    int session_id() {
        const std::lock_guard lock(mutex_);
        return session_id_;
    }

    void next_session() {
        std::deque<std::shared_ptr<AsyncCall>> forgotten; // destroyed after the mutex is unlocked
        const std::lock_guard lock(mutex_);
        session_id_++;
        for (auto &[key, queue] : queues_) {
            std::ranges::move(queue.calls, std::back_inserter(forgotten));
            queue.calls.clear();
        }
    }

private:
    // Reads have a thread of their own, so that no command waits for an answer that is late or lost.
    struct Key {
        QString name;
        bool is_for_reads;

        std::weak_ordering operator<=>(const Key &) const = default;
    };
    struct Queue {
        std::deque<std::shared_ptr<AsyncCall>> calls;
        std::thread thread;
    };

    // Returns the next call, a read only once all commands have run. If there is none, removes the queue and returns
    // null, which ends the thread.
    std::shared_ptr<AsyncCall> next_call(const Key &key) {
        std::unique_lock lock(mutex_);
        drained_.wait(lock, [&] { return !key.is_for_reads || !queues_.contains({key.name, false}); });
        const auto queue = queues_.find(key);
        if (queue->second.calls.empty()) {
            ended_.push_back(std::move(queue->second.thread));
            queues_.erase(queue);
            drained_.notify_all();
            return nullptr;
        }
        auto call = std::move(queue->second.calls.front());
        queue->second.calls.pop_front();
        return call;
    }

    void join_ended(std::unique_lock<std::mutex> &lock) {
        std::vector<std::thread> ended = std::exchange(ended_, {});
        lock.unlock();
        for (std::thread &thread : ended)
            thread.join();
        lock.lock();
    }

    void run(std::shared_ptr<AsyncCall> call) {
        std::function<void()> outcome;
        if (call->session_id == session_id() && (call->context || !call->options.can_wait))
            outcome = outcome_of(*call);
        QPointer<QObject> context = outcome && call->session_id == session_id() ? call->context : nullptr;
        deliver(std::move(context), [call = std::move(call), outcome = std::move(outcome)] { outcome(); });
    }

    std::function<void()> outcome_of(AsyncCall &call) {
        for (bool retry = call.options.retry;; retry = false) {
            try {
                return call.call.run();
            } catch (...) {
                if (retry)
                    continue;
                const Failure failure = Failure::current();
                if (call.options.log_failure && call.session_id == session_id())
                    qCritical("Error while doing async call\n%s", qUtf8Printable(failure.report()));
                return [&call, failure] { call.call.on_error(failure); };
            }
        }
    }

    std::mutex mutex_;
    std::condition_variable drained_;
    std::map<Key, Queue> queues_;    // removed when empty
    std::vector<std::thread> ended_; // to be joined
    int session_id_ = 1;
    bool stopping_ = false;
};

} // namespace

void async_queue(QPointer<QObject> context, BlockingCall call, AsyncOptions options) {
    if (!context)
        throw std::invalid_argument("A background call needs a context object");
    auto &threads = AsyncThreads::instance();
    auto queued = std::make_shared<AsyncCall>(std::move(context), std::move(call), options, threads.session_id());
    if (options.delay.count() == 0)
        threads.add(std::move(queued));
    else
        QTimer::singleShot(options.delay, QCoreApplication::instance(), [&threads, queued] { threads.add(queued); });
}

void async_next_session() {
    AsyncThreads::instance().next_session();
}

void async_start_thread() {
    AsyncThreads::instance().start();
}

void async_stop_thread() {
    AsyncThreads::instance().stop();
}
