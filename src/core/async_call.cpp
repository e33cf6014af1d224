#include "core/async_call.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <stdexcept>
#include <thread>

#include <QCoreApplication>
#include <QTimer>

#include "core/deliver.h"

namespace {

struct AsyncCall {
    QPointer<QObject> context;
    BlockingCall call;
    AsyncOptions options;
    int session_id;
};

// The worker and its queue. A call returns to the GUI thread in any case, to be destroyed there with all that
// its callbacks hold.
class AsyncThread {
public:
    // Never destroyed, so that the order in which the program's statics end doesn't matter.
    static AsyncThread &instance() {
        static AsyncThread &thread = *new AsyncThread;
        return thread;
    }

    void start() {
        stopping_ = false;
        thread_ = start_thread("async calls", [this] {
            while (auto call = next_call())
                run(std::move(call));
        });
    }

    void stop() {
        {
            const std::lock_guard lock(mutex_);
            stopping_ = true;
        }
        changed_.notify_one();
        if (thread_.joinable())
            thread_.join();
    }

    void add(std::shared_ptr<AsyncCall> call) {
        {
            const std::lock_guard lock(mutex_);
            if (stopping_)
                return;
            calls_.push_back(std::move(call));
        }
        changed_.notify_one();
    }

    int session_id() {
        const std::lock_guard lock(mutex_);
        return session_id_;
    }

    void next_session() {
        std::deque<std::shared_ptr<AsyncCall>> forgotten; // destroyed after the lock
        const std::lock_guard lock(mutex_);
        session_id_++;
        forgotten.swap(calls_);
    }

private:
    std::shared_ptr<AsyncCall> next_call() {
        std::unique_lock lock(mutex_);
        changed_.wait(lock, [this] { return !calls_.empty() || stopping_; });
        if (calls_.empty())
            return nullptr;
        auto call = std::move(calls_.front());
        calls_.pop_front();
        return call;
    }

    void run(std::shared_ptr<AsyncCall> call) {
        std::function<void()> outcome;
        if (call->session_id == session_id())
            outcome = outcome_of(*call);
        QPointer<QObject> context = call->session_id == session_id() ? call->context : nullptr;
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

    std::thread thread_;
    std::mutex mutex_;
    std::condition_variable changed_;
    std::deque<std::shared_ptr<AsyncCall>> calls_;
    int session_id_ = 1;
    bool stopping_ = false;
};

} // namespace

void async_queue(QPointer<QObject> context, BlockingCall call, AsyncOptions options) {
    if (!context)
        throw std::invalid_argument("A background call needs a context object");
    auto &thread = AsyncThread::instance();
    auto queued = std::make_shared<AsyncCall>(std::move(context), std::move(call), options, thread.session_id());
    if (options.delay.count() == 0)
        thread.add(std::move(queued));
    else
        QTimer::singleShot(options.delay, QCoreApplication::instance(), [&thread, queued] { thread.add(queued); });
}

void async_next_session() {
    AsyncThread::instance().next_session();
}

void async_start_thread() {
    AsyncThread::instance().start();
}

void async_stop_thread() {
    AsyncThread::instance().stop();
}
