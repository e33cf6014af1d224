#pragma once

#include "bindings/ip_connection.h"
#include "oxa/board/session.h"
#include "simulator/oxa/board.h"
#include "simulator/simulator.h"

// A simulated board and a session with it.
struct BoardClient {
    ~BoardClient() { CallbackEmulator::join_all(); } // the keep-alive threads of its sessions

    Simulator simulator;
    simulated_oxa::Board &board = simulated_oxa::Board::of(simulator.plug<QuorbOXA>("oxa"));
    IPConnection connection;
    const QuorbOXA device = [this] {
        connection.connect("127.0.0.1", simulator.port());
        return QuorbOXA("oxa", connection);
    }();
    std::atomic<int> time_outs = 0;
    const oxa::Session session{device, [this] { time_outs++; }};

    // Waits until the board holds this many references. Objects are released asynchronously.
    bool holds(int references) {
        return board.wait_for([&] { return board.references() == references; });
    }
};

// Returns the message of the exception that f throws, or an empty text.
template <class F> std::string failure_of(F f) {
    try {
        f();
    } catch (const std::exception &error) {
        return error.what();
    }
    return {};
}
