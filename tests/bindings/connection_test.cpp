#include "tests/bindings/connection_fixture.h"

#include "bindings/authentication_refused.h"
#include "bindings/quorb_master.h"
#include "bindings/quorblet_color_v2.h"
#include "bindings/quorblet_unknown.h"

#include <QMessageAuthenticationCode>

#include <filesystem>
#include <fstream>
#include <set>

using namespace std::chrono_literals;
using namespace std::string_literals;
using testing::AnyOf;

namespace {

// Requests and answers

TEST_F(ConnectionTest, RequestsOnTheWire) {
    QuorbletColorV2 device("2f", *connection);
    auto session = connect();
    auto illuminance = in_background([&] { return device.get_illuminance(); });
    Bytes request = session.receive();
    EXPECT_EQ(without_sequence_number(request), "48 00 00 00 08 ff 08 00"_hex); // once, to identify the device
    session.send(answer_to(request, COLOR_IDENTITY));
    request = session.receive();
    EXPECT_EQ(without_sequence_number(request), "48 00 00 00 08 05 08 00"_hex);
    session.send(answer_to(request, "04 03 02 01"_hex));
    EXPECT_EQ(illuminance.get(), 0x01020304u);

    device.set_light(true); // returns without waiting for an answer
    EXPECT_EQ(without_sequence_number(session.receive()), "48 00 00 00 09 0d 00 00 01"_hex);
    device.set_response_expected(QuorbletColorV2::FUNCTION_SET_LIGHT, true);
    auto refused = in_background([&] { return error_of([&] { device.set_light(false); }); });
    request = session.receive();
    EXPECT_EQ(without_sequence_number(request), "48 00 00 00 09 0d 08 00 00"_hex);
    session.send(answer_to(request, {}, 1));
    EXPECT_EQ(refused.get(), Error::INVALID_PARAMETER);
}

TEST_F(ConnectionTest, WrongAnswersThrow) {
    QuorbletUnknown device("2f", *connection);
    auto session = connect();
    struct {
        Bytes payload;
        int error_code;
        std::string message;
    } cases[] = {
        {"01 02"_hex, 1, "Got invalid parameter for function 242 (-9)"},
        {{}, 2, "Function 242 is not supported (-10)"},
        {{}, 3, "Function 242 returned an unknown error (-11)"},
        {{}, 0, "Expected response of 10 byte for function ID 242, got 8 byte instead (-17)"},
        {Bytes(247), 0, "Expected response of 10 byte for function ID 242, got 255 byte instead (-17)"},
    };
    for (const auto &[payload, error_code, message] : cases) {
        auto call = in_background([&] { return message_of([&] { device.get_chip_temperature(); }); });
        session.send(answer_to(session.receive(), payload, error_code));
        EXPECT_EQ(call.get(), message);
    }
}

TEST_F(ConnectionTest, IgnoresAnswersToOtherRequests) {
    QuorbletUnknown device("2f", *connection), other("2g", *connection);
    auto session = connect();

    connection->set_timeout(0);
    EXPECT_EQ(message_of([&] { device.get_chip_temperature(); }),
              "Did not receive response for function 242 in time (-1)");
    Bytes late = answer_to(session.receive(), "01 00"_hex);
    connection->set_timeout(3600);

    auto temperature = in_background([&] { return device.get_chip_temperature(); });
    Bytes request = session.receive();
    Bytes other_function = answer_to(request, "02 00"_hex), other_device = answer_to(request, "03 00"_hex);
    other_function[5] = 1;
    other_device[0] += 1;
    session.send(late + other_function + other_device + answer_to(request, "04 00"_hex) +
                 answer_to(request, "05 00"_hex));
    EXPECT_EQ(temperature.get(), 4);
    EXPECT_THROW(connection->set_timeout(-1), std::invalid_argument);
}

TEST_F(ConnectionTest, ModulePortsOfAMainBoard) {
    QuorbMaster master("2f", *connection);
    auto session = connect();
    auto answer = [&](const Bytes &expected, const Bytes &payload) {
        Bytes request = session.receive();
        EXPECT_EQ(without_sequence_number(request), expected);
        session.send(answer_to(request, payload));
    };
    auto calls = in_background([&] {
        auto calibration = connection->get_adc_calibration(master);
        EXPECT_EQ(std::pair(calibration.offset, calibration.gain), std::pair(int16_t(-2), int16_t(3)));
        connection->adc_calibrate(master, 'b');
        EXPECT_EQ(connection->read_quorblet_uid(master, 'c'), "21");
        connection->write_quorblet_uid(master, 'd', "22");
        EXPECT_THROW(connection->write_quorblet_uid(master, 'd', "7xwQ9h"), std::out_of_range); // exceeds 32 bits
    });
    answer("48 00 00 00 08 fa 08 00"_hex, "fe ff 03 00"_hex);
    answer("48 00 00 00 09 fb 08 00 62"_hex, {});
    answer("48 00 00 00 09 f9 08 00 63"_hex, "3a 00 00 00"_hex);
    answer("48 00 00 00 0d f8 08 00 64 3b 00 00 00"_hex, {});
}

TEST_F(ConnectionTest, Authentication) {
    auto session = connect();
    EXPECT_EQ(error_of([&] { connection->authenticate("gehe\xc3\xafm"); }), Error::NON_ASCII_CHAR_IN_SECRET);

    Bytes first_nonce;
    for (int handshake = 0; handshake < 2; ++handshake) {
        auto done = in_background([&] { connection->authenticate("secret"); });
        Bytes request = session.receive();
        EXPECT_EQ(without_sequence_number(request), "01 00 00 00 08 01 08 00"_hex);
        session.send(answer_to(request, "01 02 03 04"_hex));

        request = session.receive();
        ASSERT_EQ(request.size(), 32u);
        EXPECT_EQ(without_sequence_number(Bytes(request.begin(), request.begin() + 8)), "01 00 00 00 20 02 08 00"_hex);
        Bytes nonce(request.begin() + 8, request.begin() + 12);
        QByteArray message = QByteArray("\1\2\3\4") + QByteArray(reinterpret_cast<char *>(nonce.data()), 4);
        QByteArray digest = QMessageAuthenticationCode::hash(message, "secret", QCryptographicHash::Sha1);
        EXPECT_EQ(Bytes(request.begin() + 12, request.end()), Bytes(digest.begin(), digest.end()));
        session.send(answer_to(request));
        done.get();

        if (handshake == 0)
            first_nonce = nonce;
        else
            EXPECT_EQ(uint8_t(nonce[0] - first_nonce[0]), 1);
    }
}

// If the connection is closed, authenticate() fails at once, and reports whether the secret was refused.
TEST_F(ConnectionTest, AuthenticationFailsWhenTheConnectionIsLost) {
    connection->set_timeout(3600);
    auto session = connect();
    for (bool knows_secret : {true, false}) {
        auto failure = in_background([&] {
            try {
                connection->authenticate("secret");
            } catch (const AuthenticationRefused &) {
                return "refused"s;
            } catch (const Error &error) {
                return std::string(error.what());
            }
            return "accepted"s;
        });
        Bytes request = session.receive();
        if (!knows_secret) {
            session.send(answer_to(request, "01 02 03 04"_hex));
            session.receive();
        }
        session.close();
        EXPECT_EQ(failure.get(), knows_secret ? "Not connected (-8)" : "refused");
        EXPECT_EQ(events.take(), CLOSED_BY_PEER);
        EXPECT_EQ(events.take(), RECONNECTED);
        session = peer->accept();
    }

    connection->set_timeout(0);
    EXPECT_EQ(error_of([&] { connection->authenticate("secret"); }), Error::TIMEOUT);
}

// Callbacks

TEST_F(ConnectionTest, CallbacksMayArriveInPieces) {
    QuorbletColorV2 device("2f", *connection);
    Inbox<uint32_t> values;
    device.register_callback(QuorbletColorV2::CALLBACK_ILLUMINANCE, [&](uint32_t value) { values.put(value); });
    auto session = connect();
    Bytes callback = "48 00 00 00 0c 08 00 00  01 00 00 00"_hex;
    Bytes another = "48 00 00 00 0c 08 00 00  02 00 00 00"_hex;
    Bytes too_short = "48 00 00 00 0a 08 00 00  09 00"_hex;
    Bytes unknown_device = "47 00 00 00 0c 08 00 00  09 00 00 00"_hex;

    session.send(callback + too_short + unknown_device + another);
    session.send(answer_to(session.receive(), COLOR_IDENTITY)); // the device is identified before its first callback
    EXPECT_EQ(values.take(), 1u);
    EXPECT_EQ(values.take(), 2u);

    for (auto [begin, end] : {std::pair(0, 3), {3, 9}, {9, 12}}) {
        session.send(Bytes(callback.begin() + begin, callback.begin() + end));
        std::this_thread::sleep_for(2ms); // makes separate reads likely
    }
    session.send(another);
    EXPECT_EQ(values.take(), 1u);
    EXPECT_EQ(values.take(), 2u);
}

TEST_F(ConnectionTest, ASilentDeviceDoesNotDelayCallbacksOfOthers) {
    connection->set_timeout(3600);
    Inbox<std::pair<std::string, uint32_t>> values;
    std::vector<QuorbletColorV2> devices{{"2f", *connection}, {"2g", *connection}};
    for (const QuorbletColorV2 &device : devices)
        device.register_callback(QuorbletColorV2::CALLBACK_ILLUMINANCE,
                                 [&, uid = device.uid_string()](uint32_t value) { values.put({uid, value}); });
    auto session = connect();
    Bytes silent = "48 00 00 00 0c 08 00 00  01 00 00 00"_hex, other = "49 00 00 00 0c 08 00 00  02 00 00 00"_hex;

    session.send(silent + silent + other);
    Bytes unanswered = session.receive();
    session.send(answer_to(session.receive(), COLOR_IDENTITY));
    EXPECT_EQ(values.take(), std::pair("2g"s, 2u));
    session.send(answer_to(unanswered, COLOR_IDENTITY) + other);
    EXPECT_EQ(values.take(), std::pair("2f"s, 1u)); // not lost, and in order
    EXPECT_EQ(values.take(), std::pair("2f"s, 1u));
    EXPECT_EQ(values.take(), std::pair("2g"s, 2u));

    QuorbletColorV2 newest("2f", *connection);
    newest.register_callback(QuorbletColorV2::CALLBACK_ILLUMINANCE, [](uint32_t) {});
    session.send(silent);
    session.receive();
    connection->disconnect();
    EXPECT_EQ(events.take(), DISCONNECTED);
}

TEST_F(ConnectionTest, AFullCallbackQueueSlowsThePeerDown) {
    static constexpr int LIMIT = 5000; // in thousands of callbacks; all would fit into memory
    Inbox<int> started, go_on;
    std::atomic<int> sent = 0, taken = 0;
    std::atomic<bool> enough = false;
    connection->register_callback(IPConnection::CALLBACK_ENUMERATE, [&](const Identity &, int) {
        if (taken++ == 0) {
            started.put(1);
            go_on.take();
        }
    });
    auto session = connect();
    auto flood = in_background([&] {
        Bytes thousand;
        for (int i = 0; i < 1000; ++i)
            thousand = std::move(thousand) + "48 00 00 00 22 fd 00 00"_hex + COLOR_IDENTITY + "00"_hex;
        for (; sent < LIMIT && !enough; ++sent)
            session.send(thousand);
    });
    started.take();
    for (int before = -1; before != sent; std::this_thread::sleep_for(300ms))
        before = sent;
    EXPECT_LT(sent, LIMIT);

    enough = true;
    go_on.put(1);
    flood.get();
    while (taken < sent * 1000)
        std::this_thread::yield();
}

TEST_F(ConnectionTest, EnumerateCallbacks) {
    Inbox<std::pair<Identity, int>> devices;
    connection->register_callback(IPConnection::CALLBACK_ENUMERATE,
                                  [&](const Identity &identity, int type) { devices.put({identity, type}); });
    EXPECT_EQ(error_of([&] { connection->enumerate(); }), Error::NOT_CONNECTED);
    auto session = connect();
    QuorbletColorV2 device("TEST", *connection);
    connection->enumerate();
    EXPECT_EQ(without_sequence_number(session.receive()), "00 00 00 00 08 fe 00 00"_hex);

    Bytes header = "48 00 00 00 22 fd 00 00"_hex, shorter = "48 00 00 00 21 fd 00 00"_hex;
    session.send(shorter + COLOR_IDENTITY + header + COLOR_IDENTITY + "01"_hex);
    Identity identity{"TEST", "0", 'a', {1, 0, 0}, {2, 0, 3}, 2128};
    EXPECT_EQ(devices.take(), std::pair(identity, IPConnection::ENUMERATION_TYPE_CONNECTED));
    EXPECT_TRUE(devices.empty());
    EXPECT_EQ(device.start_count(), 1);
}

TEST_F(ConnectionTest, AHandlersExceptionIsReportedAndTheNextHandlerRuns) {
    Inbox<std::string> reports;
    IPConnection::set_exception_hook([&] {
        try {
            throw;
        } catch (const std::exception &exception) {
            reports.put(exception.what());
        }
    });
    connection->register_callback(IPConnection::CALLBACK_CONNECTED, [](int) { throw std::runtime_error("oops"); });
    connection->connect("127.0.0.1", peer->port());
    EXPECT_EQ(reports.take(), "oops");
    connection->disconnect();
    EXPECT_EQ(events.take(), DISCONNECTED);
}

// The handler has the last copy of a device, whose destructor locks the connection.
TEST_F(ConnectionTest, AHandlerMayRemoveItselfAndItsDevice) {
    connection->register_callback(IPConnection::CALLBACK_CONNECTED,
                                  [this, device = QuorbletUnknown("2f", *connection)](int reason) {
                                      connection->register_callback(IPConnection::CALLBACK_CONNECTED, nullptr);
                                      events.put({"connected", reason});
                                  });
    auto session = connect();
    connection->disconnect();
    EXPECT_EQ(events.take(), DISCONNECTED);
}

TEST_F(ConnectionTest, ClearingCallbacksWaitsForARunningHandler) {
    QuorbletColorV2 color("2f", *connection);
    auto session = connect();
    Inbox<int> started, go_on;
    std::atomic<bool> finished = false;
    color.register_callback(QuorbletColorV2::CALLBACK_ILLUMINANCE, [&](uint32_t) {
        started.put(1);
        go_on.take();
        finished = true;
    });
    session.send("48 00 00 00 0c 08 00 00  01 00 00 00"_hex);
    session.send(answer_to(session.receive(), COLOR_IDENTITY));
    started.take();
    auto cleared = in_background([&] {
        color.clear_callbacks();
        return finished.load();
    });
    go_on.put(1);
    EXPECT_TRUE(cleared.get());

    color.register_callback(QuorbletColorV2::CALLBACK_ILLUMINANCE, [&](uint32_t) {
        color.clear_callbacks(); // must not wait for itself
        started.put(2);
    });
    session.send("48 00 00 00 0c 08 00 00  01 00 00 00"_hex);
    EXPECT_EQ(started.take(), 2);
}

TEST_F(ConnectionTest, ThreadsHaveNames) {
    auto session = connect();
    std::set<std::string> missing = {"Callback-Proces", "Disconnect-Prob", "Quorbd-Receiver"};
    for (int i = 0; i < 1000 && !missing.empty(); ++i, std::this_thread::sleep_for(5ms)) { // until all have started
        for (const auto &thread : std::filesystem::directory_iterator("/proc/self/task")) {
            std::ifstream file(thread.path() / "comm");
            std::string name;
            std::getline(file, name);
            missing.erase(name);
        }
    }
    EXPECT_THAT(missing, testing::IsEmpty());
}

// Losing the peer and reconnecting

TEST_F(ConnectionTest, DevicesKeepWorkingAfterAReconnect) {
    QuorbletColorV2 device("2f", *connection);
    auto session = connect();
    auto get = [&] { return in_background([&] { return device.get_illuminance(); }); };
    auto illuminance = get();
    session.send(answer_to(session.receive(), COLOR_IDENTITY));
    session.send(answer_to(session.receive(), "01 00 00 00"_hex));
    EXPECT_EQ(illuminance.get(), 1u);

    for (int loss = 0; loss < 2; ++loss) {
        if (loss == 0)
            session.close();
        else
            session.send("48 00 00 00 03 08 00 00"_hex); // shorter than a packet can be
        EXPECT_EQ(events.take(), loss == 0 ? CLOSED_BY_PEER : LOST);
        EXPECT_EQ(events.take(), RECONNECTED);
        session = peer->accept();
        illuminance = get();
        session.send(answer_to(session.receive(), "02 00 00 00"_hex)); // the device isn't identified again
        EXPECT_EQ(illuminance.get(), 2u);
    }
    connection->disconnect();
    EXPECT_EQ(events.take(), DISCONNECTED);
    EXPECT_TRUE(session.receive().empty());
}

TEST_F(ConnectionTest, WithoutAutoReconnectALossIsFinal) {
    connection->set_auto_reconnect(false);
    connect().close();
    EXPECT_EQ(events.take(), CLOSED_BY_PEER);
    EXPECT_EQ(connection->get_connection_state(), IPConnection::CONNECTION_STATE_DISCONNECTED);
    EXPECT_EQ(error_of([&] { connection->enumerate(); }), Error::NOT_CONNECTED);
    connect();
}

// Even if the peer closes the connection before connect() returns, the events arrive in order.
TEST_F(ConnectionTest, PeerThatAcceptsAndClosesAtOnce) {
    auto server = in_background([&] {
        for (int i = 0; i < 50; ++i)
            peer->accept().close();
    });
    connection->connect("127.0.0.1", peer->port());
    EXPECT_EQ(events.take(), CONNECTED);
    for (int i = 1; i < 50; ++i) {
        EXPECT_THAT(events.take(), AnyOf(CLOSED_BY_PEER, LOST));
        EXPECT_EQ(events.take(), RECONNECTED);
    }
}

TEST_F(ConnectionTest, RefusedConnection) {
    int port = peer->port();
    peer.reset();
    try {
        connection->connect("localhost", port);
        FAIL();
    } catch (const std::system_error &error) {
        EXPECT_EQ(error.code(), std::errc::connection_refused);
    }
    EXPECT_EQ(connection->get_connection_state(), IPConnection::CONNECTION_STATE_DISCONNECTED);
    EXPECT_EQ(error_of([&] { connection->disconnect(); }), Error::NOT_CONNECTED);
    EXPECT_TRUE(events.empty());
}

TEST_F(ConnectionTest, SaysWhatIsWrongWithAnAddress) {
    EXPECT_EQ(message_of([&] { connection->connect("::1", 4223); }),
              "Could not connect to ::1:4223: The address must be IPv4, not IPv6");
    EXPECT_EQ(message_of([&] { connection->connect("no host", 4223); }),
              "Could not connect to no host:4223: Host not found");
}

TEST_F(ConnectionTest, OnlyOneOfTwoSimultaneousConnectsSucceeds) {
    auto connect = [&] { return message_of([&] { connection->connect("127.0.0.1", peer->port()); }); };
    auto first = in_background(connect), second = in_background(connect);
    std::string expected = "Already connected to 127.0.0.1:" + std::to_string(peer->port()) + " (-7)";
    EXPECT_THAT(std::pair(first.get(), second.get()), AnyOf(std::pair("", expected), std::pair(expected, "")));
}

TEST_F(ConnectionTest, DisconnectCancelsReconnecting) {
    auto session = connect();
    lose_host(session);
    connection->disconnect();
    EXPECT_EQ(events.take(), DISCONNECTED);
    EXPECT_EQ(connection->get_connection_state(), IPConnection::CONNECTION_STATE_DISCONNECTED);
    EXPECT_EQ(error_of([&] { connection->disconnect(); }), Error::NOT_CONNECTED);
}

TEST_F(ConnectionTest, DisconnectCancelsConnect) {
    peer = silent_host();
    auto connecting = in_background([&] { connection->connect("127.0.0.1", peer->port()); });
    while (error_of([&] { connection->disconnect(); }) == Error::NOT_CONNECTED)
        std::this_thread::yield(); // until connect() has begun
    EXPECT_THROW(connecting.get(), std::system_error);
    EXPECT_TRUE(events.empty());
}

TEST_F(ConnectionTest, SwitchingAutoReconnectOffCancelsReconnecting) {
    auto session = connect();
    lose_host(session);
    connection->set_auto_reconnect(false);
    EXPECT_EQ(connection->get_connection_state(), IPConnection::CONNECTION_STATE_DISCONNECTED);
}

TEST_F(ConnectionTest, ConnectReplacesReconnecting) {
    auto session = connect();
    lose_host(session);
    peer = std::make_unique<ScriptedPeer>();
    session = connect();
    lose_host(session);

    int refused_port = ScriptedPeer().port();
    EXPECT_THROW(connection->connect("127.0.0.1", refused_port), std::system_error);
    EXPECT_EQ(connection->get_connection_state(), IPConnection::CONNECTION_STATE_DISCONNECTED);
    EXPECT_TRUE(events.empty());
}

TEST_F(ConnectionTest, HandlersMayDisconnectAndConnect) {
    connection->register_callback(IPConnection::CALLBACK_CONNECTED, [this](int reason) {
        events.put({"connected", reason});
        connection->disconnect();
    });
    connection->register_callback(IPConnection::CALLBACK_DISCONNECTED, [this, left = 3](int reason) mutable {
        events.put({"disconnected", reason});
        if (--left > 0)
            connection->connect("127.0.0.1", peer->port());
    });
    connection->connect("127.0.0.1", peer->port());
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(events.take(), CONNECTED);
        EXPECT_EQ(events.take(), DISCONNECTED);
    }
}

// A peer that does not read

struct StalledPeerTest : ConnectionTest {
    using ConnectionTest::ConnectionTest;

    // Runs until the connection ends.
    std::future<int> write_without_end() {
        return in_background([this] {
            QuorbletUnknown device("2f", *connection);
            return error_of([&] {
                for (;; ++written)
                    device.set_status_led_config(0);
            });
        });
    }

    void wait_until_stalled() {
        for (int before = 0; before != written || before == 0; std::this_thread::sleep_for(50ms))
            before = written;
    }

    std::atomic<int> written = 0;
};

TEST_F(StalledPeerTest, DisconnectEndsABlockedWrite) {
    auto session = connect();
    auto writer = write_without_end();
    wait_until_stalled();
    connection->disconnect();
    EXPECT_EQ(writer.get(), Error::NOT_CONNECTED);
}

TEST_F(StalledPeerTest, ABlockedWriteDoesNotDelayOtherThreads) {
    auto session = connect();
    auto writer = write_without_end();
    wait_until_stalled();
    auto enumerated = in_background([&] { connection->enumerate(); });
    EXPECT_EQ(enumerated.wait_for(5s), std::future_status::ready);

    // When the peer reads again, no request is missing.
    Bytes request = session.receive();
    for (; request[5] != 0xfe; request = session.receive())
        ASSERT_EQ(without_sequence_number(request), "48 00 00 00 09 ef 00 00 00"_hex);
    connection->disconnect();
}

struct WatchedPeerTest : StalledPeerTest {
    WatchedPeerTest() : StalledPeerTest(20ms) {}
};

TEST_F(WatchedPeerTest, AStalledWriteIsALoss) {
    auto session = connect();
    EXPECT_EQ(write_without_end().get(), Error::NOT_CONNECTED);
    EXPECT_EQ(events.take(), LOST);
    EXPECT_EQ(events.take(), RECONNECTED);
}

TEST_F(WatchedPeerTest, AnIdleConnectionIsProbed) {
    auto session = connect();
    EXPECT_EQ(without_sequence_number(session.receive()), "00 00 00 00 08 80 00 00"_hex);
    EXPECT_EQ(without_sequence_number(session.receive()), "00 00 00 00 08 80 00 00"_hex);
}

struct BrokenLineTest : ConnectionTest {
    BrokenLineTest() : ConnectionTest(20ms, 100ms) {}
};

TEST_F(BrokenLineTest, ReconnectsAndDropsUnacknowledgedRequests) {
    auto session = connect();
    if (!session.break_line(true))
        GTEST_SKIP() << "this kernel lets only root filter packets";
    QuorbletUnknown("2f", *connection).set_status_led_config(0);
    EXPECT_EQ(events.take(), LOST);
    EXPECT_EQ(events.take(), RECONNECTED);
    EXPECT_FALSE(peer->accept().receive().empty()) << "the new connection is probed";

    session.break_line(false);
    session.send("00"_hex); // the old connection is closed
    EXPECT_TRUE(session.receive().empty());
}

} // namespace
