#pragma once

#include <QtTest>

#include "bindings/ip_connection.h"
#include "core/job.h"
#include "oxa/board/session.h"
#include "simulator/oxa/board.h"
#include "simulator/simulator.h"

// A simulated board and a session with it.
struct BoardClient {
    Simulator simulator;
    simulated_oxa::Board &board = simulated_oxa::Board::of(simulator.plug<QuorbOXA>("oxa"));
    IPConnection connection;
    QuorbOXA device = [this] {
        connection.connect("127.0.0.1", simulator.port());
        return QuorbOXA("oxa", connection);
    }();
    oxa::Session session{device};

    ~BoardClient() { wait_for_jobs(); }
};
