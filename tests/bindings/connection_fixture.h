#pragma once

#include "tests/bindings/scripted_peer.h"

#include "bindings/connection_core.h"
#include "tests/support/errors.h"

#include <gmock/gmock.h>

#include <future>

inline const Bytes COLOR_IDENTITY =
    "54 45 53 54 00 00 00 00  30 00 00 00 00 00 00 00  61  01 00 00  02 00 03  50 08"_hex;

using Event = std::pair<std::string, int>;

inline const Event CONNECTED{"connected", IPConnection::CONNECT_REASON_REQUEST};
inline const Event RECONNECTED{"connected", IPConnection::CONNECT_REASON_AUTO_RECONNECT};
inline const Event DISCONNECTED{"disconnected", IPConnection::DISCONNECT_REASON_REQUEST};
inline const Event LOST{"disconnected", IPConnection::DISCONNECT_REASON_ERROR};
inline const Event CLOSED_BY_PEER{"disconnected", IPConnection::DISCONNECT_REASON_SHUTDOWN};

template <class Call> auto in_background(Call call) {
    return std::async(std::launch::async, call);
}

// Clears the sequence number, which depends on the requests sent before.
inline Bytes without_sequence_number(Bytes packet) {
    packet.at(6) &= 0x0f;
    return packet;
}

// These tests proceed on events only. Most time-outs are an hour, so a lost wake-up or a wait for an unreachable host
// would hang them.
struct ConnectionTest : testing::Test {
    explicit ConnectionTest(std::chrono::milliseconds probe_interval = std::chrono::hours(1),
                            std::chrono::milliseconds silence_limit = std::chrono::hours(1))
        : connection(std::make_unique<IPConnection>(
              ConnectionTiming{std::chrono::hours(1), probe_interval, std::chrono::milliseconds(1), silence_limit})) {
        connection->register_callback(IPConnection::CALLBACK_CONNECTED,
                                      [this](int reason) { events.put({"connected", reason}); });
        connection->register_callback(IPConnection::CALLBACK_DISCONNECTED,
                                      [this](int reason) { events.put({"disconnected", reason}); });
    }

    ScriptedPeer::Session connect() {
        connection->connect("127.0.0.1", peer->port());
        EXPECT_EQ(events.take(), CONNECTED);
        return peer->accept();
    }

    // Replaces the peer by a host that doesn't answer connection attempts.
    void lose_host(ScriptedPeer::Session &session) {
        int port = peer->port();
        peer.reset();
        peer = silent_host(port);
        session.close();
        EXPECT_EQ(events.take(), CLOSED_BY_PEER);
        while (connection->get_connection_state() != IPConnection::CONNECTION_STATE_PENDING)
            std::this_thread::yield();
    }

    static std::unique_ptr<ScriptedPeer> silent_host(int port = 0) {
        auto host = std::make_unique<ScriptedPeer>(port, 0);
        while (!TcpSocket().connect("127.0.0.1", host->port(), std::chrono::milliseconds(50)))
            ; // until the backlog is full
        return host;
    }

    std::unique_ptr<ScriptedPeer> peer = std::make_unique<ScriptedPeer>();
    Inbox<Event> events;
    std::unique_ptr<IPConnection> connection;
};
