#pragma once

#include <chrono>
#include <functional>
#include <future>
#include <memory>
#include <thread>

namespace asio {
class io_context;
}

// A thread on which everything of the simulated daemon happens, so that nothing of it needs a lock.
class EventLoop {
public:
    using Clock = std::chrono::steady_clock;

    // Goes on until it is destroyed.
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

    // Runs f on the loop and returns its result, or throws what it throws. Works from any thread, the loop's included.
    template <class F> std::invoke_result_t<F> run(F f) {
        auto task = std::make_shared<std::packaged_task<std::invoke_result_t<F>()>>(std::move(f));
        auto result = task->get_future();
        dispatch([task] { (*task)(); });
        return result.get();
    }

    [[nodiscard]] Timer after(Clock::duration time, std::function<void()> f);
    [[nodiscard]] Timer every(Clock::duration interval, std::function<void()> f);

    // Ends the thread. What still waits never runs.
    void stop();

    asio::io_context &context() { return *context_; }

private:
    void dispatch(std::function<void()> f);

    std::unique_ptr<asio::io_context> context_;
    std::thread thread_;
};
