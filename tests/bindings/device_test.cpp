#include "tests/bindings/connection_fixture.h"

#include "bindings/fair_mutex.h"
#include "bindings/quorblet_color_v2.h"
#include "bindings/quorblet_unknown.h"
#include "bindings/uid.h"

#include <unistd.h>

#include <fstream>

namespace {

struct DeviceTest : ConnectionTest {
    std::string refusal(const std::string &uid) {
        return message_of([&] { QuorbletUnknown(uid, *connection); });
    }
};

TEST_F(DeviceTest, UIDTexts) {
    EXPECT_EQ(QuorbletUnknown("7xwQ9g", *connection).uid(), UINT32_MAX);
    // Long UIDs are folded to 32 bits, so both texts name the same device.
    uint64_t long_uid = 0x0000000100000001;
    EXPECT_EQ(QuorbletUnknown(base58encode(long_uid), *connection).uid(), 0x00010001u);

    EXPECT_EQ(refusal(""), "UID \"\" is empty or maps to zero (-13)");
    EXPECT_EQ(refusal("111"), "UID \"111\" is empty or maps to zero (-13)");
    std::string folds_to_zero = base58encode(0x4000000000000000);
    EXPECT_EQ(refusal(folds_to_zero), "UID \"" + folds_to_zero + "\" is empty or maps to zero (-13)");
    EXPECT_EQ(refusal("abl"), "UID \"abl\" contains invalid character (-13)");
    EXPECT_EQ(refusal("ZZZZZZZZZZZZ"), "UID \"ZZZZZZZZZZZZ\" is too big (-13)");
}

TEST_F(DeviceTest, RequestsToAnotherKindOfDeviceThrow) {
    QuorbletColorV2 device("2f", *connection);
    auto session = connect();
    auto message = in_background([&] { return message_of([&] { device.get_illuminance(); }); });
    Bytes identity = COLOR_IDENTITY;
    identity[23] = 13;
    identity[24] = 0;
    session.send(answer_to(session.receive(), identity));
    std::string expected = "UID 2f belongs to a Master Quorb instead of the expected Color Quorblet 2.0 (-15)";
    EXPECT_EQ(message.get(), expected);
    EXPECT_EQ(message_of([&] { device.set_light(true); }), expected); // without another request
    auto identifier = in_background([&] { return device.get_identity().device_identifier; });
    session.send(answer_to(session.receive(), identity));
    EXPECT_EQ(identifier.get(), 13);
}

TEST_F(DeviceTest, AFailedIdentityCheckIsRepeated) {
    QuorbletColorV2 device("2f", *connection);
    auto session = connect();
    connection->set_timeout(0);
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(error_of([&] { device.get_illuminance(); }), Error::TIMEOUT);
        EXPECT_EQ(without_sequence_number(session.receive()), "48 00 00 00 08 ff 08 00"_hex);
    }
}

TEST_F(DeviceTest, TheNewestObjectReplacesTheOthers) {
    auto session = connect();
    QuorbletUnknown old("2f", *connection), copy = old;
    auto call = [&] { return error_of([&] { old.get_chip_temperature(); }); };
    auto asking = in_background(call), waiting_for_its_turn = in_background(call);
    session.receive();
    auto newest = std::make_unique<QuorbletUnknown>("2f", *connection);
    EXPECT_EQ(asking.get(), Error::DEVICE_REPLACED);
    EXPECT_EQ(waiting_for_its_turn.get(), Error::DEVICE_REPLACED);
    for (const QuorbletUnknown &device : {old, copy}) {
        EXPECT_EQ(message_of([&] { device.get_chip_temperature(); }), "Device has been replaced (-16)");
        EXPECT_EQ(error_of([&] { device.get_identity(); }), Error::DEVICE_REPLACED);
    }
    auto temperature = in_background([&] { return newest->get_chip_temperature(); });
    Bytes request = session.receive();
    session.send(answer_to(request, "01 00"_hex));
    EXPECT_EQ(temperature.get(), 1);

    newest.reset();
    session.send(answer_to(request, "01 00"_hex)); // the device object has been destroyed
    EXPECT_EQ(error_of([&] { old.get_chip_temperature(); }), Error::DEVICE_REPLACED);
}

// Blocks until the thread sleeps.
void wait_until_asleep(const std::atomic<int> &thread_id) {
    for (std::string state; state != "S"; std::this_thread::yield()) {
        std::ifstream file("/proc/self/task/" + std::to_string(thread_id) + "/stat");
        for (std::string word; file >> word && !word.ends_with(')');)
            ;
        file >> state;
    }
}

// Polling sends its next request as soon as it has an answer. A click must not wait for more than one of these calls.
TEST_F(DeviceTest, CallsAreServedInTurn) {
    auto session = connect();
    QuorbletUnknown device("2f", *connection);
    std::atomic<bool> polling = true;
    auto poller = in_background([&] {
        while (polling)
            device.get_chip_temperature();
    });
    for (int i = 0; i < 20; ++i) {
        Bytes poll = session.receive();
        std::atomic<int> thread_id = 0;
        auto click = in_background([&] {
            thread_id = gettid();
            return device.read_uid();
        });
        wait_until_asleep(thread_id);
        polling = i < 19;
        session.send(answer_to(poll, "01 00"_hex));
        Bytes next = session.receive();
        EXPECT_EQ(next[5], QuorbletUnknown::FUNCTION_READ_UID);
        session.send(answer_to(next, "01 00 00 00"_hex));
        EXPECT_EQ(click.get(), 1u);
    }
    poller.get();
}

TEST(FairMutex, ThreadsThatGoFirstGetEverySecondTurn) {
    FairMutex mutex;
    std::string turns;
    std::vector<std::future<void>> threads;
    mutex.lock();
    for (const char name : {'a', 'b', 'A', 'B'}) {
        std::atomic<int> thread_id = 0;
        threads.push_back(in_background([&, name] {
            FairMutex::goes_first = std::isupper(name);
            thread_id = gettid();
            const std::lock_guard lock(mutex);
            turns += name;
        }));
        wait_until_asleep(thread_id);
    }
    mutex.unlock();
    threads.clear();
    EXPECT_EQ(turns, "AaBb");
}

TEST_F(DeviceTest, ResponseExpected) {
    QuorbletColorV2 device("2f", *connection);
    const int GETTER = QuorbletColorV2::FUNCTION_GET_COLOR, SETTER = QuorbletColorV2::FUNCTION_SET_LIGHT;
    EXPECT_FALSE(device.get_response_expected(SETTER));
    device.set_response_expected_all(true);
    EXPECT_TRUE(device.get_response_expected(SETTER));
    device.set_response_expected_all(false);
    EXPECT_FALSE(device.get_response_expected(SETTER));
    EXPECT_TRUE(device.get_response_expected(GETTER));

    EXPECT_EQ(message_of([&] { device.set_response_expected(GETTER, false); }),
              "Response Expected flag cannot be changed for function ID 1");
    EXPECT_EQ(message_of([&] { device.get_response_expected(256); }), "Function ID 256 out of range");
    EXPECT_EQ(message_of([&] { device.get_response_expected(100); }), "Invalid function ID 100");
}

} // namespace
