#include "simulator/simulator.h"

#include "bindings/ip_connection.h"
#include "bindings/quorb_master.h"
#include "bindings/quorblet_ambient_light.h"
#include "bindings/quorblet_color_v2.h"
#include "bindings/quorblet_dual_button_v2.h"
#include "bindings/quorblet_energy_monitor.h"
#include "bindings/quorblet_industrial_dual_analog_in_v2.h"
#include "bindings/quorblet_io4_v2.h"
#include "bindings/quorblet_lcd_128x64.h"
#include "bindings/quorblet_rotary_encoder_v2.h"
#include "bindings/quorblet_rs232_v2.h"
#include "bindings/quorblet_sound_pressure_level.h"
#include "bindings/uid.h"
#include "tests/bindings/scripted_peer.h"
#include "tests/simulator/raw_client.h"
#include "tests/support/errors.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

struct SimulatorTest : testing::Test {
    SimulatorTest() {
        connection.register_callback(IPConnection::CALLBACK_ENUMERATE, [this](const Identity &identity, int type) {
            announcements.put({identity.uid, type});
        });
        connection.connect("127.0.0.1", simulator.port());
        simulator.wait_for([&] { return simulator.client_count() == 1; });
    }

    // Returns a queue of a callback's values. The handler shares it, because it runs until the connection ends.
    template <class... Values> static auto listen(const Device &device, Callback<Values...> callback) {
        auto inbox = std::make_shared<Inbox<std::tuple<Values...>>>();
        device.register_callback(callback, [inbox](Values... values) { inbox->put({values...}); });
        return inbox;
    }

    using Announcement = std::pair<std::string, int>;

    Simulator simulator;
    Inbox<Announcement> announcements;
    IPConnection connection;
};

// Returns bytes that differ from each other and from all initial values, or 1 for a bool.
Bytes make_pattern(std::string_view form) {
    Bytes pattern;
    for (uint8_t next = 33; !form.empty();) {
        PayloadField field = take_field(form);
        for (int i = 0; i < field.size(); ++i)
            pattern.push_back(field.type == '!' ? 1 : next++);
    }
    return pattern;
}

TEST(SimulatorProtocol, EveryFunctionOfEveryKindAnswersInItsForm) {
    Simulator simulator;
    RawClient client(simulator.port());
    uint32_t uid = 1000;
    for (const DeviceClass *kind : device_classes()) {
        SCOPED_TRACE(kind->class_name);
        simulator.plug(*kind, base58encode(++uid));
        for (auto functions : {kind->functions, kind->common_functions}) {
            for (const FunctionInfo &function : functions) {
                if (function.name == "set_date_time" || // refuses day 0 of a month
                    (kind->url_part.starts_with("io") && kind->url_part.ends_with("_v2") &&
                     function.name == "get_monoflop")) // refuses channels that are inputs
                    continue;
                Bytes answer = client.call(uid, function.id, Bytes(size_t(payload_size(function.request))));
                ASSERT_EQ(answer.size(), size_t(8 + payload_size(function.response))) << function.name;
                EXPECT_EQ(answer[7], 0) << function.name;
            }
        }
        EXPECT_EQ(client.call(uid, 230)[7] >> 6, 2) << "not supported";
        EXPECT_EQ(client.call(uid, 255, {1})[7] >> 6, 1) << "invalid parameter";
    }
}

TEST(SimulatorProtocol, GettersReturnWhatSettersWrote) {
    Simulator simulator;
    RawClient client(simulator.port());
    uint32_t uid = 1000;
    int pairs = 0;
    for (const DeviceClass *kind : device_classes()) {
        SCOPED_TRACE(kind->class_name);
        simulator.plug(*kind, base58encode(++uid));
        for (const FunctionInfo &setter : kind->functions) {
            const FunctionInfo *getter = kind->find_function("get_" + std::string(setter.name.substr(4)));
            bool only_outputs =
                kind->url_part.starts_with("io") && (setter.name == "set_value" || setter.name == "set_port");
            bool hidden = setter.name.starts_with("set_wifi2") && setter.name.ends_with("password");
            // The pattern is neither an existing channel nor a valid date.
            bool limited = setter.name == "set_counter" || setter.name == "set_date_time";
            if (!setter.name.starts_with("set_") || !getter || only_outputs || hidden || limited ||
                setter.name.ends_with("_low_level"))
                continue;
            Bytes arguments = make_pattern(getter->request), values = make_pattern(getter->response);
            if (payload_size(setter.request) != int(arguments.size() + values.size()) || !setter.response.empty())
                continue;
            Bytes request = arguments;
            request.insert(request.end(), values.begin(), values.end());
            client.call(uid, setter.id, request);
            Bytes answer = client.call(uid, getter->id, arguments);
            EXPECT_EQ(Bytes(answer.begin() + 8, answer.end()), values) << setter.name;
            ++pairs;
        }
    }
    EXPECT_GT(pairs, 600);
}

TEST_F(SimulatorTest, ClientsReadWhatTestsSetAndTestsReadWhatClientsDo) {
    simulator.plug<QuorbMaster>("6abc");
    auto &color = simulator.plug<QuorbletColorV2>("xyz", {.parent = "6abc", .position = 'b', .firmware = {2, 0, 3}});
    color.set("get_illuminance", 1234);
    color.set("get_color", {1, 2, 3, 3});
    color.set("get_color", {{"c", 4}});

    QuorbletColorV2 device("xyz", connection);
    EXPECT_EQ(device.get_illuminance(), 1234u);
    EXPECT_EQ(device.get_color(), (QuorbletColorV2::Color{1, 2, 3, 4}));
    Identity identity = device.get_identity();
    EXPECT_EQ(identity, (Identity{"xyz", "6abc", 'b', {1, 0, 0}, {2, 0, 3}, QuorbletColorV2::DEVICE_IDENTIFIER}));

    device.set_light(true);
    Request request = color.wait_for_request("set_light");
    EXPECT_EQ(request.values, true);
    EXPECT_FALSE(request.response_expected);
    EXPECT_EQ(color.get("get_light"), true);
    EXPECT_THROW(color.wait_for_request("set_light", 1ms), std::runtime_error);
    device.set_configuration(3, 2);
    EXPECT_EQ(color.wait_for_request("set_configuration").values, (json{{"gain", 3}, {"integration_time", 2}}));
    EXPECT_THAT(color.requests("set_light"), SizeIs(1));

    EXPECT_THROW(color.set("get_illumination", 1), std::invalid_argument);
    EXPECT_THROW(color.set("get_illuminance", -1), std::out_of_range);
    color.set("get_identity", {{"device_identifier", QuorbMaster::DEVICE_IDENTIFIER}});
    EXPECT_EQ(error_of([&] { QuorbletColorV2("xyz", connection).get_light(); }), Error::WRONG_DEVICE_TYPE);
}

TEST_F(SimulatorTest, BoardsRestartAndDisappearWithTheirModules) {
    Inbox<Announcement> others;
    IPConnection other;
    other.register_callback(IPConnection::CALLBACK_ENUMERATE,
                            [&](const Identity &identity, int type) { others.put({identity.uid, type}); });
    simulator.plug<QuorbMaster>("M1");
    simulator.plug<QuorbletColorV2>("C1", {.parent = "M1"});
    EXPECT_EQ(announcements.take(), Announcement("M1", IPConnection::ENUMERATION_TYPE_CONNECTED));
    EXPECT_EQ(announcements.take(), Announcement("C1", IPConnection::ENUMERATION_TYPE_CONNECTED));

    other.connect("127.0.0.1", simulator.port());
    other.enumerate();
    for (auto *inbox : {&announcements, &others}) {
        EXPECT_EQ(inbox->take(), Announcement("M1", IPConnection::ENUMERATION_TYPE_AVAILABLE));
        EXPECT_EQ(inbox->take(), Announcement("C1", IPConnection::ENUMERATION_TYPE_AVAILABLE));
    }

    QuorbletColorV2 color("C1", connection);
    color.set_light(true);
    EXPECT_TRUE(color.get_light());
    QuorbMaster("M1", connection).reset();
    EXPECT_EQ(announcements.take(), Announcement("M1", IPConnection::ENUMERATION_TYPE_CONNECTED));
    EXPECT_EQ(announcements.take(), Announcement("C1", IPConnection::ENUMERATION_TYPE_CONNECTED));
    EXPECT_FALSE(color.get_light());

    simulator.unplug("M1");
    EXPECT_EQ(announcements.take(), Announcement("C1", IPConnection::ENUMERATION_TYPE_DISCONNECTED));
    EXPECT_EQ(announcements.take(), Announcement("M1", IPConnection::ENUMERATION_TYPE_DISCONNECTED));
    connection.set_timeout(0.01);
    EXPECT_EQ(error_of([&] { color.get_light(); }), Error::TIMEOUT);
}

TEST_F(SimulatorTest, ARestartActivatesTheWrittenUID) {
    auto &simulated = simulator.plug<QuorbletColorV2>("C1");
    QuorbletColorV2 color("C1", connection);
    color.write_uid(uint32_t(base58decode("C2")));
    EXPECT_EQ(simulated.uid(), "C1");
    color.reset();
    while (simulated.uid() == "C1") // read while the restart changes it
        std::this_thread::yield();
    EXPECT_EQ(simulated.uid(), "C2");
    EXPECT_EQ(QuorbletColorV2("C2", connection).get_identity().uid, "C2");
}

TEST_F(SimulatorTest, CallbacksFollowPeriodChangeAndThreshold) {
    auto &simulated = simulator.plug<QuorbletColorV2>("C1");
    simulated.set("get_illuminance", 10);
    QuorbletColorV2 color("C1", connection);
    auto values = listen(color, QuorbletColorV2::CALLBACK_ILLUMINANCE);

    color.set_illuminance_callback_configuration(1, false, 'x', 0, 0);
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(values->take(), std::tuple(10u));

    // Only the first value and changes to values above 50 arrive.
    color.set_illuminance_callback_configuration(0, false, 'x', 0, 0);
    simulated.callback("CALLBACK_ILLUMINANCE", 0);
    while (values->take() != std::tuple(0u)) {
    }
    color.set_illuminance_callback_configuration(1, true, '>', 50, 0);
    for (uint32_t value : {60, 20, 70, 50, 80}) {
        simulated.set("get_illuminance", value);
        if (value > 50) {
            EXPECT_EQ(values->take(), std::tuple(value));
        }
    }

    simulated.callback("CALLBACK_ILLUMINANCE", 77);
    EXPECT_EQ(values->take(), std::tuple(77u));

    simulator.plug<QuorbletIndustrialDualAnalogInV2>("V1").set("get_voltage", -500);
    QuorbletIndustrialDualAnalogInV2 analog_in("V1", connection);
    auto voltages = listen(analog_in, QuorbletIndustrialDualAnalogInV2::CALLBACK_VOLTAGE);
    simulator.set_callback_speed(10'000);
    analog_in.set_voltage_callback_configuration(0, 60'000, false, 'i', 0, 5); // the limits don't apply to the channel
    analog_in.set_voltage_callback_configuration(1, 60'000, false, '<', -100, 0);
    EXPECT_EQ(voltages->take(), std::tuple(1, -500));
    EXPECT_EQ(voltages->take(), std::tuple(1, -500));
}

TEST_F(SimulatorTest, FirstGenerationReportsChangesAndReachedThresholds) {
    auto &simulated = simulator.plug<QuorbletAmbientLight>("A1");
    simulated.set("get_illuminance", 0);
    QuorbletAmbientLight light("A1", connection);
    auto values = listen(light, QuorbletAmbientLight::CALLBACK_ILLUMINANCE);
    auto reached = listen(light, QuorbletAmbientLight::CALLBACK_ILLUMINANCE_REACHED);

    light.set_debounce_period(1);
    light.set_illuminance_callback_period(1);
    light.set_illuminance_callback_threshold('o', 5, 10);
    EXPECT_EQ(values->take(), std::tuple(0));
    EXPECT_EQ(reached->take(), std::tuple(0));
    EXPECT_EQ(reached->take(), std::tuple(0)); // repeated while the condition holds
    simulated.set("get_illuminance", 7);
    EXPECT_EQ(values->take(), std::tuple(7));
    simulated.set("get_illuminance", 11);
    EXPECT_EQ(values->take(), std::tuple(11));
    while (reached->take() != std::tuple(11)) {
    }
}

TEST_F(SimulatorTest, SecretIsCheckedPerConnection) {
    simulator.plug<QuorbMaster>("M1");
    simulator.set_secret("secret");
    connection.set_timeout(0.05);
    QuorbMaster master("M1", connection);
    EXPECT_EQ(error_of([&] { master.get_stack_voltage(); }), Error::TIMEOUT);
    connection.set_timeout(5);
    connection.authenticate("secret");
    EXPECT_GT(master.get_stack_voltage(), 0);

    Inbox<int> losses;
    IPConnection intruder;
    intruder.set_auto_reconnect(false);
    intruder.register_callback(IPConnection::CALLBACK_DISCONNECTED, [&](int reason) { losses.put(reason); });
    intruder.connect("127.0.0.1", simulator.port());
    intruder.set_timeout(1); // enough to receive the nonce
    EXPECT_EQ(error_of([&] { intruder.authenticate("Secret"); }), Error::TIMEOUT);
    EXPECT_EQ(losses.take(), IPConnection::DISCONNECT_REASON_SHUTDOWN);
}

TEST_F(SimulatorTest, DevicesMisbehaveOnCommand) {
    auto &simulated = simulator.plug<QuorbletColorV2>("C1");
    QuorbletColorV2 color("C1", connection);
    color.get_illuminance();
    auto ask = [&] { color.get_illuminance(); };
    for (auto [fault, error] : {std::pair(Fault{.silent = true}, Error::TIMEOUT),
                                {Fault{.delay = 1h}, Error::TIMEOUT},
                                {Fault{.error_code = 1}, Error::INVALID_PARAMETER},
                                {Fault{.error_code = 2}, Error::NOT_SUPPORTED},
                                {Fault{.error_code = 3}, Error::UNKNOWN_ERROR_CODE},
                                {Fault{.missing_bytes = 2}, Error::WRONG_RESPONSE_LENGTH}}) {
        simulated.misbehave(fault, "get_illuminance");
        connection.set_timeout(error == Error::TIMEOUT ? 0.02 : 5);
        EXPECT_EQ(error_of(ask), error);
        connection.set_timeout(5);
        color.get_light();
    }
    simulated.misbehave({.silent = true});
    connection.set_timeout(0.02);
    EXPECT_EQ(error_of([&] { color.get_light(); }), Error::TIMEOUT);
    simulated.misbehave({});
    connection.set_timeout(5);
    EXPECT_EQ(error_of(ask), 0);
}

TEST(SimulatorProtocol, PacketsAreSplitAndJoinedOnCommand) {
    Simulator simulator;
    simulator.plug<QuorbMaster>("M1");
    RawClient client(simulator.port());
    uint32_t uid = uint32_t(base58decode("M1"));
    simulator.set_manners({.split_size = 5});
    int calls = 0;
    do { // repeated, because a delayed client reads all pieces at once
        EXPECT_THAT(client.call(uid, 255), SizeIs(33));
    } while (client.reads() == ++calls && calls < 100);
    EXPECT_GT(client.reads(), calls);

    simulator.set_manners({.join_count = 3});
    int reads = client.reads();
    for (int i = 0; i < 3; ++i)
        client.request(uid, 255);
    for (int i = 0; i < 3; ++i)
        EXPECT_THAT(client.receive(), SizeIs(33));
    EXPECT_EQ(client.reads(), reads + 1);
}

TEST(SimulatorProtocol, ConnectionsBreakOnCommand) {
    Simulator simulator;
    RawClient client(simulator.port());
    simulator.wait_for([&] { return simulator.client_count() == 1; });
    simulator.close_connections();
    EXPECT_THAT(client.receive(), IsEmpty());

    simulator.refuse_connections(true);
    EXPECT_THROW(RawClient(simulator.port()), std::runtime_error);
    simulator.refuse_connections(false);
    simulator.set_manners({.close_after_accepting = true});
    EXPECT_THAT(RawClient(simulator.port()).receive(), IsEmpty());
    simulator.set_manners({});
    RawClient again(simulator.port());
    simulator.wait_for([&] { return simulator.client_count() == 1; });
    simulator.send({0, 0, 0, 0, 8, 1, 0, 0});
    EXPECT_THAT(again.receive(), SizeIs(8));
    again.send({0, 0, 0, 0, 3, 254, 0, 0}); // too short for a packet
    EXPECT_THAT(again.receive(), IsEmpty());
}

TEST_F(SimulatorTest, StreamsMoveInChunks) {
    simulator.plug<QuorbletLCD128x64>("L1");
    QuorbletLCD128x64 lcd("L1", connection);
    std::vector<bool> pixels(1000);
    for (size_t i = 0; i < pixels.size(); i += 7)
        pixels[i] = true;
    lcd.write_pixels(0, 0, 99, 9, pixels);
    EXPECT_EQ(lcd.read_pixels(0, 0, 99, 9), pixels);
    EXPECT_EQ(simulator.device("L1").get("write_pixels", {0, 0, 99, 9}), pixels);

    auto &sound = simulator.plug<QuorbletSoundPressureLevel>("S1");
    QuorbletSoundPressureLevel sound_pressure("S1", connection);
    EXPECT_THAT(sound_pressure.get_spectrum(), IsEmpty());
    std::vector<uint16_t> spectrum(64, 500);
    sound.set("get_spectrum", spectrum);
    EXPECT_EQ(sound_pressure.get_spectrum(), spectrum);
    EXPECT_EQ(sound_pressure.get_spectrum(), spectrum);
    auto spectra = listen(sound_pressure, QuorbletSoundPressureLevel::CALLBACK_SPECTRUM);
    sound.callback("CALLBACK_SPECTRUM", spectrum);
    EXPECT_EQ(std::get<0>(spectra->take()), spectrum);

    auto &energy = simulator.plug<QuorbletEnergyMonitor>("E1");
    QuorbletEnergyMonitor energy_monitor("E1", connection);
    const auto waveform = energy_monitor.get_waveform();
    EXPECT_THAT(waveform, SizeIs(1536));
    EXPECT_NE(energy_monitor.get_waveform(), waveform) << "each reading gets a new one";
    energy.set("get_waveform", json::array());
    EXPECT_THAT(energy_monitor.get_waveform(), IsEmpty());
}

TEST_F(SimulatorTest, KindsBehaveAsTheirFilesSay) {
    simulator.plug<QuorbletIO4V2>("D1").set("get_value", {false, true, false, false});
    QuorbletIO4V2 io("D1", connection);
    auto done = listen(io, QuorbletIO4V2::CALLBACK_MONOFLOP_DONE);
    io.set_configuration(2, 'o', false);
    io.set_monoflop(2, true, 60'000);
    EXPECT_THAT(io.get_value(), ElementsAre(false, true, true, false));
    EXPECT_THAT(io.get_monoflop(2).time_remaining, testing::AllOf(testing::Gt(0u), testing::Le(60'000u)));
    io.set_monoflop(2, true, 1);
    EXPECT_EQ(done->take(), std::tuple(2, false));
    io.set_value({true, true, true, true});
    EXPECT_THAT(io.get_value(), ElementsAre(false, true, true, false)) << "inputs stay as they are";

    auto &buttons = simulator.plug<QuorbletDualButtonV2>("B1");
    QuorbletDualButtonV2 dual_button("B1", connection);
    auto states = listen(dual_button, QuorbletDualButtonV2::CALLBACK_STATE_CHANGED);
    buttons.set("get_button_state", {0, 1});
    dual_button.set_state_changed_callback_configuration(true);
    buttons.set("get_button_state", {1, 0});
    EXPECT_EQ(states->take(), std::tuple(1, 0, 1, 1));

    simulator.plug<QuorbletRS232V2>("R1");
    QuorbletRS232V2 rs232("R1", connection);
    std::vector<char> text(130, 'x');
    EXPECT_EQ(rs232.write(text), 130u);
    EXPECT_THAT(rs232.read(70), SizeIs(70));
    EXPECT_THAT(rs232.read(100), SizeIs(60));

    simulator.plug<QuorbletRotaryEncoderV2>("N1").set("get_count", 5);
    QuorbletRotaryEncoderV2 encoder("N1", connection);
    EXPECT_EQ(encoder.get_count(true), 5);
    EXPECT_EQ(encoder.get_count(false), 0);
    EXPECT_EQ(encoder.set_bootloader_mode(QuorbletRotaryEncoderV2::BOOTLOADER_MODE_BOOTLOADER),
              QuorbletRotaryEncoderV2::BOOTLOADER_STATUS_OK);
    EXPECT_TRUE(simulator.wait_for(
        [&] { return encoder.get_bootloader_mode() == QuorbletRotaryEncoderV2::BOOTLOADER_MODE_BOOTLOADER; }));
}

} // namespace
