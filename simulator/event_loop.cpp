#include "simulator/event_loop.h"

#define ASIO_STANDALONE
#include <asio/dispatch.hpp>
#include <asio/executor_work_guard.hpp>
#include <asio/io_context.hpp>
#include <asio/steady_timer.hpp>

struct EventLoop::Timer::State {
    asio::steady_timer timer;
    Clock::duration interval; // 0 for a single shot
    std::function<void()> f;
};

EventLoop::EventLoop()
    : context_(std::make_unique<asio::io_context>(1)), thread_([this] {
          auto work = asio::make_work_guard(*context_);
          context_->run();
      }) {}

EventLoop::~EventLoop() {
    stop();
}

void EventLoop::stop() {
    context_->stop();
    if (thread_.joinable())
        thread_.join();
}

void EventLoop::dispatch(std::function<void()> f) {
    asio::dispatch(*context_, std::move(f));
}

EventLoop::Timer EventLoop::after(Clock::duration time, std::function<void()> f) {
    Timer timer;
    timer.state_.reset(new Timer::State{asio::steady_timer(*context_, time), Clock::duration(0), std::move(f)});
    Timer::wait(timer.state_);
    return timer;
}

EventLoop::Timer EventLoop::every(Clock::duration interval, std::function<void()> f) {
    Timer timer;
    timer.state_.reset(new Timer::State{asio::steady_timer(*context_, interval), interval, std::move(f)});
    Timer::wait(timer.state_);
    return timer;
}

EventLoop::Clock::duration EventLoop::Timer::remaining() const {
    return state_ ? std::max(state_->timer.expiry() - Clock::now(), Clock::duration(0)) : Clock::duration(0);
}

void EventLoop::Timer::wait(const std::shared_ptr<State> &state) {
    state->timer.async_wait([weak = std::weak_ptr(state)](asio::error_code) {
        auto state = weak.lock();
        if (!state)
            return;
        state->f();
        if (state->interval == Clock::duration(0) || state.use_count() == 1)
            return;
        // Relative to the last due time, so that delays don't accumulate.
        state->timer.expires_at(state->timer.expiry() + state->interval);
        wait(state);
    });
}
