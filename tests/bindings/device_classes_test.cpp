#include "tests/bindings/scripted_peer.h"

#include "bindings/ip_connection.h"
#include "bindings/quorb_imu.h"
#include "bindings/quorb_master.h"
#include "bindings/quorblet_ambient_light.h"
#include "bindings/quorblet_can_v2.h"
#include "bindings/quorblet_industrial_counter.h"
#include "bindings/quorblet_lcd_128x64.h"
#include "bindings/quorblet_motion_detector.h"
#include "bindings/quorblet_real_time_clock_v2.h"
#include "bindings/quorblet_rs232.h"
#include "bindings/quorblet_rs232_v2.h"
#include "bindings/quorblet_unknown.h"
#include "tests/support/errors.h"

#include <gtest/gtest.h>

#include <future>
#include <set>

namespace {

TEST(DeviceTables, KnowEveryKind) {
    size_t functions = 0, callbacks = 0;
    std::set<int> identifiers;
    std::set<std::string_view> class_names, display_names;
    for (const DeviceClass *kind : device_classes()) {
        identifiers.insert(kind->identifier);
        class_names.insert(kind->class_name);
        display_names.insert(kind->display_name);
        functions += kind->functions.size();
        callbacks += kind->callbacks.size();
        EXPECT_EQ(find_device_class(kind->identifier), kind);
    }
    EXPECT_GE(device_classes().size(), 146u);
    EXPECT_GE(functions, 1940u);
    EXPECT_GE(callbacks, 362u);
    EXPECT_EQ(identifiers.size(), device_classes().size());
    EXPECT_EQ(class_names.size(), device_classes().size());
    EXPECT_EQ(display_names.size(), device_classes().size());
    EXPECT_TRUE(std::ranges::is_sorted(device_classes(), {}, &DeviceClass::class_name));
}

// Rules of the protocol that apply to every kind. Finds mistakes in the files of new kinds.
TEST(DeviceTables, KeepTheRulesOfTheProtocol) {
    for (const DeviceClass *kind : device_classes()) {
        SCOPED_TRACE(kind->class_name);
        std::set<int> ids;
        for (auto functions : {kind->functions, kind->common_functions}) {
            for (const FunctionInfo &function : functions) {
                SCOPED_TRACE(function.name);
                EXPECT_TRUE(ids.insert(function.id).second);
                EXPECT_TRUE(function.id >= 1 && function.id <= 255);
                EXPECT_LE(payload_size(function.request), 64);
                EXPECT_LE(payload_size(function.response), 64);
                EXPECT_EQ(kind->find_function(function.name), &function);
                bool configures_callback =
                    function.name.starts_with("set_") &&
                    (function.name.ends_with("_callback_period") || function.name.ends_with("_callback_threshold") ||
                     function.name.ends_with("_callback_configuration"));
                if (configures_callback) {
                    EXPECT_EQ(function.response_expected, RESPONSE_EXPECTED_TRUE);
                }
            }
        }
        EXPECT_TRUE(kind->find_function("get_identity"));
        for (const CallbackInfo &callback : kind->callbacks) {
            EXPECT_TRUE(ids.insert(callback.id).second) << callback.name;
            EXPECT_LE(payload_size(callback.payload), 64) << callback.name;
        }
        for (const HighLevelCallbackInfo &callback : kind->high_level_callbacks) {
            const CallbackInfo *chunk = kind->find_callback(-callback.id);
            ASSERT_TRUE(chunk) << callback.name;
            EXPECT_EQ(std::ranges::count(callback.roles, ' '), std::ranges::count(chunk->payload, ' '))
                << callback.name;
        }
    }
}

TEST(DeviceTables, NameDevicesByTheirIdentifier) {
    EXPECT_EQ(get_device_display_name(13), "Master Quorb");
    EXPECT_EQ(get_device_display_name(2120), "Industrial Dual 0-20mA Quorblet 2.0");
    EXPECT_EQ(get_device_display_name(12), "Unknown Device [12]");
    EXPECT_EQ(get_device_display_name(QuorbletUnknown::DEVICE_IDENTIFIER), "Unknown Device [-21]");
}

TEST(DeviceClasses, HaveTheConstantsOfTheirKindAndFamily) {
    static_assert(std::is_same_v<QuorbMaster::StackVoltageCallbackThreshold, CallbackThreshold<uint16_t>>);
    static_assert(QuorbMaster::RS485_PARITY_EVEN == 'e' && QuorbMaster::COMMUNICATION_METHOD_WIFI_V2 == 7);
    static_assert(QuorbletLCD128x64::COLOR_BLACK && !QuorbletLCD128x64::COLOR_WHITE);
    static_assert(QuorbletCANV2::BOOTLOADER_STATUS_CRC_MISMATCH == 5);
    static_assert(QuorbletMotionDetector::STATUS_LED_CONFIG_SHOW_STATUS == 2); // 3 on newer modules
    static_assert(QuorbletRS232::CALLBACK_READ.id == QuorbletRS232::CALLBACK_READ_CALLBACK.id);
}

// Calls devices that the test itself plays, byte by byte.
struct DeviceCalls : testing::Test {
    ScriptedPeer peer;
    IPConnection connection;
    ScriptedPeer::Session session;

    DeviceCalls() {
        connection.connect("127.0.0.1", peer.port());
        session = peer.accept();
    }

    void answer_identity(int device_identifier) {
        Bytes uid_and_versions(23, 0), identifier{uint8_t(device_identifier), uint8_t(device_identifier >> 8)};
        session.send(answer_to(request, uid_and_versions + identifier));
    }

    // Answers requests for the identity. Returns function and payload of the next other request.
    Bytes receive(int device_identifier) {
        for (request = session.receive(); request.at(5) == 255; request = session.receive())
            answer_identity(device_identifier);
        return Bytes{request[5]} + Bytes(request.begin() + 8, request.end());
    }

    template <class Class, class Call>
    auto call(Call function, const Bytes &expected_request, const Bytes &answer = {}) {
        auto result = std::async([&] { return function(Class("2f", connection)); });
        EXPECT_EQ(receive(Class::DEVICE_IDENTIFIER), expected_request);
        if (request[6] & 0x08) // a response is expected
            session.send(answer_to(request, answer));
        return result.get();
    }

    Bytes request;
};

TEST_F(DeviceCalls, PackEveryTypeOfField) {
    call<QuorbletRealTimeClockV2>([](const auto &clock) { clock.set_alarm(-1, 2, -1, 4, 5, -1, -2); },
                                  "08  ff 02 ff 04 05 ff  fe ff ff ff"_hex);
    call<QuorbMaster>([](const auto &master) { master.set_wifi2_client_hostname("bench"); },
                      "59  62 65 6e 63 68"_hex + Bytes(27, 0));
    call<QuorbletIndustrialCounter>(
        [](const auto &counter) { counter.set_all_counter_active({true, false, false, true}); }, "08  09"_hex);
    call<QuorbletIndustrialCounter>(
        [](const auto &counter) { counter.set_all_counter({1, -2, 0x0102030405060708, 0}); },
        "04  01 00 00 00 00 00 00 00  fe ff ff ff ff ff ff ff  08 07 06 05 04 03 02 01  00 00 00 00 00 00 00 00"_hex);
}

TEST_F(DeviceCalls, TakeNumbersOfAnyWidthThatFit) {
    enum Weekday { SUNDAY = 6 };
    using Clock = QuorbletRealTimeClockV2;
    const Clock::Alarm alarm{1, 2, 3, 4, 5, 6, 7};
    call<Clock>([&](const Clock &clock) { clock.set_alarm(alarm.month, 2LL, size_t(3), 4, 5, SUNDAY, alarm.interval); },
                "08  01 02 03 04 05 06  07 00 00 00"_hex);

    const Clock clock("2f", connection);
    EXPECT_EQ(message_of([&] { clock.set_alarm(300, 0, 0, 0, 0, 0, 0); }), "300 is not between -128 and 127");
    EXPECT_THROW(clock.set_alarm(0, 0, 0, 0, 0, 0, 1u << 31), std::out_of_range);
    EXPECT_THROW(QuorbMaster("2g", connection).set_chibi_address(-1), std::out_of_range);
    static_assert(!std::is_invocable_v<decltype(&Clock::set_alarm), Clock, double, int, int, int, int, int, int>);
}

TEST_F(DeviceCalls, UnpackRecords) {
    auto quaternion = call<QuorbIMU>([](const auto &imu) { return imu.get_quaternion(); }, "06"_hex,
                                     "00 00 80 3f  00 00 00 bf  00 00 00 00  00 00 40 40"_hex);
    EXPECT_EQ(quaternion, (QuorbIMU::Quaternion{1, -0.5, 0, 3}));
    auto threshold = call<QuorbletAmbientLight>(
        [](const auto &light) { return light.get_illuminance_callback_threshold(); }, "08"_hex, "3c  02 01  00 ff"_hex);
    EXPECT_EQ(threshold, (CallbackThreshold<uint16_t>{Device::THRESHOLD_OPTION_SMALLER, 0x0102, 0xff00}));
}

TEST_F(DeviceCalls, SingleChunkListsAreCutToTheirLength) {
    Bytes frame = "01  02  04 03 02 01"_hex;
    Bytes data = "01 02 03 04 05 06 07 08 09 0a 0b 0c 0d 0e 0f"_hex;
    auto read_frame = [](const auto &can) { return can.read_frame(); };
    EXPECT_EQ(call<QuorbletCANV2>(read_frame, "02"_hex, frame + Bytes{3} + data),
              (QuorbletCANV2::ReadFrame{true, 2, 0x01020304, {1, 2, 3}}));
    EXPECT_EQ(call<QuorbletCANV2>(read_frame, "02"_hex, frame + Bytes{255} + data).data, data);

    bool queued = call<QuorbletCANV2>(
        [](const auto &can) { return can.write_frame(QuorbletCANV2::FRAME_TYPE_EXTENDED_DATA, 5, {7, 8}); },
        "01  02  05 00 00 00  02  07 08"_hex + Bytes(13, 0), "01"_hex);
    EXPECT_TRUE(queued);
}

TEST_F(DeviceCalls, PixelsAreWrittenInChunks) {
    QuorbletLCD128x64 lcd("2f", connection);
    std::vector<bool> pixels(449);
    pixels[0] = pixels[9] = pixels[448] = true;
    auto written = std::async([&] { lcd.write_pixels(0, 1, 127, 63, pixels); });
    EXPECT_EQ(receive(lcd.DEVICE_IDENTIFIER), "01  00 01 7f 3f  c1 01  00 00  01 02"_hex + Bytes(54, 0));
    session.send(answer_to(request));
    EXPECT_EQ(receive(lcd.DEVICE_IDENTIFIER), "01  00 01 7f 3f  c1 01  c0 01  01"_hex + Bytes(55, 0));
    session.send(answer_to(request));
    written.get();
}

TEST_F(DeviceCalls, AFullSerialPortEndsAWrite) {
    QuorbletRS232V2 port("2f", connection);
    auto written = std::async([&] { return port.write(std::vector<char>(130, 'a')); });
    EXPECT_EQ(receive(port.DEVICE_IDENTIFIER), "01  82 00  00 00"_hex + Bytes(60, 'a'));
    session.send(answer_to(request, {60}));
    EXPECT_EQ(receive(port.DEVICE_IDENTIFIER), "01  82 00  3c 00"_hex + Bytes(60, 'a'));
    session.send(answer_to(request, {20}));
    EXPECT_EQ(written.get(), 80u);
}

TEST_F(DeviceCalls, AHighLevelCallbackComesBeforeThatOfItsLastChunk) {
    QuorbletRS232V2 port("2f", connection);
    Inbox<std::string> events;
    port.register_callback(port.CALLBACK_READ, [&](const std::optional<std::vector<char>> &message) {
        events.put(message ? std::string(message->begin(), message->end()) : "lost");
    });
    port.register_callback(port.CALLBACK_READ_LOW_LEVEL, [&](uint16_t, uint16_t offset, const std::array<char, 60> &) {
        events.put("chunk " + std::to_string(offset));
    });
    Bytes header = "48 00 00 00 48 0c 08 00  3d 00"_hex; // 61 characters in total
    session.send(header + "00 00"_hex + Bytes(60, 'a') + header + "3c 00"_hex + Bytes(60, 'b'));
    request = session.receive();
    answer_identity(port.DEVICE_IDENTIFIER);
    EXPECT_EQ(events.take(), "chunk 0");
    EXPECT_EQ(events.take(), std::string(60, 'a') + "b");
    EXPECT_EQ(events.take(), "chunk 60");
}

TEST_F(DeviceCalls, ANewHandlerGetsTheTransferThatHasBegun) {
    QuorbletRS232V2 port("2f", connection);
    Inbox<std::string> events;
    auto receive_as = [&](const std::string &name) {
        port.register_callback(port.CALLBACK_READ, [&, name](const std::optional<std::vector<char>> &message) {
            events.put(name + " got " + (message ? std::to_string(message->size()) : "nothing"));
        });
    };
    Bytes header = "48 00 00 00 48 0c 08 00  3d 00"_hex; // 61 characters in total
    Bytes first = header + "00 00"_hex + Bytes(60, 'a'), last = header + "3c 00"_hex + Bytes(60, 'b');
    port.register_callback(port.CALLBACK_READ_LOW_LEVEL, [&](uint16_t, uint16_t offset, const std::array<char, 60> &) {
        events.put("chunk " + std::to_string(offset));
    });
    receive_as("old");
    session.send(first);
    request = session.receive();
    answer_identity(port.DEVICE_IDENTIFIER);
    EXPECT_EQ(events.take(), "chunk 0");
    receive_as("new");
    session.send(last);
    EXPECT_EQ(events.take(), "new got 61");
    EXPECT_EQ(events.take(), "chunk 60");
}

} // namespace
