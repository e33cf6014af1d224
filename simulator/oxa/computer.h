#pragma once

#include "simulator/oxa/programs.h"

#include <thread>

namespace simulated_oxa {

// The parts of a board. All of them run on the daemon's event loop.
class Computer {
public:
    Computer(SimulatedDevice &device, Simulator &simulator);

    // Runs f on the event loop and returns its result.
    template <class F> std::invoke_result_t<F> run(F f) {
        if (std::this_thread::get_id() == loop_thread_)
            return f();
        auto task = std::make_shared<std::packaged_task<std::invoke_result_t<F>()>>(std::move(f));
        auto result = task->get_future();
        after_answer(device, [task] { (*task)(); });
        return result.get();
    }

    void restart_daemon();
    void reboot();

private:
    void look_for_orders(); // from scripts, which create a file for each
    void stop_daemon();
    void start_daemon();
    void run_boot_jobs();
    void answer_sessions();
    void answer_strings();
    void answer_lists();
    void keep_session(int session, uint32_t lifetime);
    void expire_session(int session);
    void fill_folder();

    const std::thread::id loop_thread_ = std::this_thread::get_id();

public:
    SimulatedDevice &device;
    Simulator &simulator;
    ObjectTable objects;
    Files files;
    Processes processes;
    Programs programs;
    Functions functions;
};

} // namespace simulated_oxa
