#include "scripted_peer.h"

#include "bindings/connection_core.h"
#include "bindings/quorblet_color_v2.h"

#include <gmock/gmock.h>

#include <future>

using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

const Bytes COLOR_IDENTITY = "54 45 53 54 00 00 00 00  30 00 00 00 00 00 00 00  61  01 00 00  02 00 03  50 08"_hex;

struct ConnectionTest : testing::Test {
    ConnectionTest() {
        connection.register_callback(IPConnection::CALLBACK_CONNECTED, [this](int reason) {
            events.put({"connected", reason});
        });
        connection.register_callback(IPConnection::CALLBACK_DISCONNECTED, [this](int reason) {
            events.put({"disconnected", reason});
        });
    }

    ScriptedPeer::Session connect() {
        connection.connect("127.0.0.1", peer.port());
        return peer.accept();
    }

    using Event = std::pair<std::string, int>;

    ScriptedPeer peer;
    Inbox<Event> events;
    IPConnection connection{ConnectionTiming{.pause = 1ms}};
};

TEST_F(ConnectionTest, GetterAsksForTheIdentityOnceAndReturnsTheAnswer) {
    QuorbletColorV2 device("2f", connection);
    auto session = connect();
    auto illuminance = std::async([&] { return device.get_illuminance(); });
    Bytes identity_request = session.receive();
    session.send(answer_to(identity_request, COLOR_IDENTITY));
    Bytes request = session.receive();
    session.send(answer_to(request, "04 03 02 01"_hex));
    EXPECT_EQ(illuminance.get(), 0x01020304u);

    identity_request[6] &= 0x0f;
    EXPECT_EQ(identity_request, "48 00 00 00 08 ff 08 00"_hex);
    EXPECT_EQ(connection.get_connection_state(), IPConnection::CONNECTION_STATE_CONNECTED);
    connection.disconnect();
    EXPECT_EQ(events.take(), Event("connected", IPConnection::CONNECT_REASON_REQUEST));
    EXPECT_EQ(events.take(), Event("disconnected", IPConnection::DISCONNECT_REASON_REQUEST));
}

TEST_F(ConnectionTest, CallbacksArriveWholeHoweverTheStreamIsCut) {
    QuorbletColorV2 device("2f", connection);
    Inbox<uint32_t> values;
    device.register_callback(QuorbletColorV2::CALLBACK_ILLUMINANCE, [&](uint32_t value) { values.put(value); });
    auto session = connect();
    Bytes callback = "48 00 00 00 0c 08 00 00  01 00 00 00"_hex;
    Bytes another = "48 00 00 00 0c 08 00 00  02 00 00 00"_hex;

    session.send(callback + another);
    session.send(answer_to(session.receive(), COLOR_IDENTITY)); // before the first callback the device is identified
    EXPECT_EQ(values.take(), 1u);
    EXPECT_EQ(values.take(), 2u);

    for (auto [begin, end] : {std::pair(0, 3), {3, 9}, {9, 12}}) {
        session.send(Bytes(callback.begin() + begin, callback.begin() + end));
        std::this_thread::sleep_for(5ms);
    }
    session.send(another);
    EXPECT_EQ(values.take(), 1u);
    EXPECT_EQ(values.take(), 2u);
}

} // namespace
