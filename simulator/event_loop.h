#pragma once

#include <chrono>
#include <functional>
#include <future>
#include <memory>
#include <thread>

namespace asio {
class io_context;
}

// The thread on which a simulated server does all its work, so that its data needs no mutex.
class EventLoop {
public:
    using Clock = std::chrono::steady_clock;

    // Destroying a timer cancels it.
    class Timer {
    public:
        Clock::duration remaining() const;

    private:
        struct State;
        static void wait(const std::shared_ptr<State> &state);

        std::shared_ptr<State> state_;
        friend class EventLoop;
    };

    EventLoop();
    ~EventLoop();

    // Runs f on the loop and returns its result or throws its exception. Callable from any thread, even the loop's.
    template <class F> std::invoke_result_t<F> run(F f) {
        auto task = std::make_shared<std::packaged_task<std::invoke_result_t<F>()>>(std::move(f));
        auto result = task->get_future();
        dispatch([task] { (*task)(); });
        return result.get();
    }

    [[nodiscard]] Timer after(Clock::duration time, std::function<void()> f);
    [[nodiscard]] Timer every(Clock::duration interval, std::function<void()> f);

    // Ends the thread. Pending calls and timers never run.
    void stop();

    asio::io_context &context() { return *context_; }

private:
    void dispatch(std::function<void()> f);

    std::unique_ptr<asio::io_context> context_;
    std::thread thread_;
};
