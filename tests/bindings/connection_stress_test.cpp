// Many threads at once, and objects that are destroyed at any moment. Mainly for the thread sanitizer.
#include "tests/bindings/connection_fixture.h"

#include "bindings/quorblet_color_v2.h"
#include "bindings/quorblet_unknown.h"
#include "bindings/uid.h"

#include <random>

using namespace std::chrono_literals;

namespace {

// Serves any number of clients. Each answer contains the UID of the device, and is preceded by a callback.
class BusyPeer {
public:
    explicit BusyPeer(int requests_per_client) : requests_per_client_(requests_per_client) {}

    ~BusyPeer() {
        stopping_ = true;
        TcpSocket().connect("127.0.0.1", port(), 5s); // wakes accept()
    }

    int port() const { return peer_.port(); }

private:
    void serve() {
        std::vector<std::jthread> clients;
        for (;;) {
            ScriptedPeer::Session session = peer_.accept();
            if (stopping_)
                return;
            clients.emplace_back([this, session]() mutable {
                for (int i = 0; i < requests_per_client_; ++i) {
                    Bytes request = session.receive();
                    if (request.empty())
                        break;
                    Bytes callback = Bytes(request.begin(), request.begin() + 4) + "0c 08 00 00  01 00 00 00"_hex;
                    Bytes uid(request.begin(), request.begin() + (request[5] == 242 ? 2 : 4));
                    session.send(callback + answer_to(request, request[5] == 255 ? COLOR_IDENTITY : uid));
                }
                session.close();
            });
        }
    }

    const int requests_per_client_;
    std::atomic<bool> stopping_ = false;
    ScriptedPeer peer_;
    std::jthread server_{&BusyPeer::serve, this};
};

TEST(ConnectionStress, EveryThreadGetsItsOwnAnswers) {
    BusyPeer peer(1'000'000);
    IPConnection connection;
    connection.connect("127.0.0.1", peer.port());
    std::vector<std::jthread> threads;
    for (uint32_t uid : {1000, 1001, 1002, 1003}) {
        QuorbletUnknown device(base58encode(uid), connection);
        threads.emplace_back([=] {
            for (int i = 0; i < 200; ++i)
                ASSERT_EQ(device.get_chip_temperature(), int(uid));
        });
        threads.emplace_back([=] {
            for (int i = 0; i < 200; ++i)
                ASSERT_EQ(device.read_uid(), uid);
        });
    }
    QuorbletColorV2 device(base58encode(1004), connection);
    std::atomic<int> callbacks = 0;
    for (int i = 0; i < 200; ++i) {
        device.register_callback(QuorbletColorV2::CALLBACK_ILLUMINANCE, [&](uint32_t) { ++callbacks; });
        ASSERT_EQ(device.get_illuminance(), 1004u);
        if (i % 10 == 0)
            device.clear_callbacks();
    }
    device.clear_callbacks();
    int last = callbacks;
    device.get_illuminance();
    EXPECT_EQ(callbacks, last);
}

TEST(ConnectionStress, ConnectsAndDisconnectsDuringRequests) {
    BusyPeer peer(20);
    IPConnection connection(ConnectionTiming{.pause = 0ms});
    connection.set_timeout(0.001); // short, because a lost connection doesn't wake pending calls
    std::atomic<bool> stopping = false;
    std::vector<std::jthread> threads;
    for (uint32_t uid : {1000, 1001, 1002})
        threads.emplace_back([&, uid] {
            QuorbletColorV2 device(base58encode(uid), connection);
            device.register_callback(QuorbletColorV2::CALLBACK_ILLUMINANCE,
                                     [](uint32_t value) { EXPECT_EQ(value, 1u); });
            while (!stopping) {
                int error = error_of([&] { EXPECT_EQ(device.get_illuminance(), uid); });
                EXPECT_THAT(error, testing::AnyOf(0, Error::TIMEOUT, Error::NOT_CONNECTED));
            }
        });
    std::minstd_rand random;
    for (int i = 0; i < 300; ++i) {
        switch (random() % 3) {
        case 0:
            message_of([&] { connection.connect("127.0.0.1", peer.port()); });
            break;
        case 1:
            error_of([&] { connection.disconnect(); });
            break;
        case 2:
            error_of([&] { connection.enumerate(); });
        }
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 1000));
    }
    stopping = true;
}

// The last copy of a device is destroyed while the callback thread handles a refusal to identify it.
TEST(ConnectionStress, DevicesAreDestroyedWhileBeingIdentified) {
    ScriptedPeer peer;
    IPConnection connection;
    connection.set_timeout(3600);
    connection.connect("127.0.0.1", peer.port());
    std::jthread refuser([session = peer.accept()]() mutable {
        for (Bytes request; !(request = session.receive()).empty();)
            session.send(answer_to(request, {}, 1) + "48 00 00 00 0c 08 00 00  01 00 00 00"_hex);
    });
    for (int i = 0; i < 10000; ++i) {
        QuorbletColorV2 device("2f", connection);
        device.register_callback(QuorbletColorV2::CALLBACK_ILLUMINANCE, [](uint32_t) {});
        for (int call = 0; call < 2; ++call) // the second one ends at about the same time as the callback thread's
            EXPECT_EQ(error_of([&] { device.get_identity(); }), Error::INVALID_PARAMETER);
    }
    connection.disconnect();
}

TEST(ConnectionStress, ConnectionsAreDestroyedAtAnyMoment) {
    BusyPeer peer(1'000'000);
    std::minstd_rand random;
    for (int i = 0; i < 100; ++i) {
        auto connection = std::make_unique<IPConnection>();
        connection->connect("127.0.0.1", peer.port());
        connection->set_timeout(0.001);
        QuorbletColorV2 device("2f", *connection);
        auto dead = std::make_shared<std::promise<void>>();
        if (i % 2 == 0)
            device.register_callback(QuorbletColorV2::CALLBACK_ILLUMINANCE, [&connection, dead](uint32_t) {
                connection.reset(); // destroys the connection in its own callback thread
                dead->set_value();
            });
        std::jthread caller([device] {
            while (error_of([&] { device.get_illuminance(); }) != Error::NOT_CONNECTED)
                ;
        });
        if (i % 2 == 0) {
            dead->get_future().wait();
        } else {
            std::this_thread::sleep_for(std::chrono::microseconds(random() % 2000));
            connection.reset();
        }
    }
}

} // namespace
