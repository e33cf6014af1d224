#include "data_logger/data_logger.h"

#include <gmock/gmock.h>

#include "bindings/quorblet_accelerometer.h"
#include "bindings/quorblet_ambient_light.h"
#include "bindings/quorblet_ambient_light_v2.h"
#include "bindings/quorblet_io4_v2.h"
#include "bindings/quorblet_rs232_v2.h"
#include "simulator/simulator.h"
#include "tests/bindings/scripted_peer.h"
#include "tests/data_logger/support.h"

using testing::AnyOf;
using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

namespace {

class DataLoggerTest : public testing::Test {
protected:
    std::unique_ptr<DataLogger> start() { return start_logger(config, std::make_unique<RecordingSink>(samples)); }

    bool wait_for_raw(const std::string &raw) {
        return samples.wait_for([&](const CSVData &sample) { return sample.raw_data.find(raw) != raw.npos; });
    }

    Simulator simulator;
    nlohmann::json config = make_config(simulator.port());
    Recording<CSVData> samples;
    EventRecorder events;
};

// The parameter tells whether the daemon requires a secret.
class DataLoggerRun : public DataLoggerTest, public testing::WithParamInterface<bool> {
protected:
    DataLoggerRun() {
        if (GetParam()) {
            simulator.set_secret("sesame");
            config["hosts"]["default"]["secret"] = "sesame";
        }
    }
};

INSTANTIATE_TEST_SUITE_P(, DataLoggerRun, testing::Bool(),
                         [](const auto &info) { return info.param ? "WithSecret" : "WithoutSecret"; });

TEST_P(DataLoggerRun, SamplesTheChosenValuesAndNothingElse) {
    simulator.plug<QuorbletAccelerometer>("abc").set("get_acceleration", {10, -20, 30});
    config["devices"] = {make_entry<QuorbletAccelerometer>("abc", {"Acceleration"})};
    config["devices"][0]["values"]["Acceleration"]["subvalues"]["Y"] = false;
    auto logger = start();
    ASSERT_TRUE(wait_for_raw("30"));
    logger->stop();
    EXPECT_TRUE(logger->stopped());

    std::vector<CSVData> rows = samples.items();
    ASSERT_EQ(rows.size() % 2, 0u);
    for (size_t i = 0; i < rows.size(); i += 2) {
        std::string time = rows[i].timestamp; // the same for all parts of a sample
        EXPECT_EQ(rows[i], (CSVData{time, "Accelerometer Quorblet", "abc", "Acceleration-X", "10", "g/1000"}));
        EXPECT_EQ(rows[i + 1], (CSVData{time, "Accelerometer Quorblet", "abc", "Acceleration-Z", "30", "g/1000"}));
    }
    EXPECT_THAT(events.messages(), IsEmpty());
}

TEST_P(DataLoggerRun, AppliesOptionsAtTheStartAndAfterARestart) {
    auto &first = simulator.plug<QuorbletIO4V2>("abc"), &second = simulator.plug<QuorbletIO4V2>("xyz");
    config["devices"] = {make_entry<QuorbletIO4V2>("abc", {"Edge Count (Channel2)"}),
                         make_entry<QuorbletIO4V2>("xyz", {"Value"})};
    config["devices"][0]["options"]["Channel1"]["value"] = "Output High";
    config["devices"][0]["options"]["Edge Count Type Channel2"]["value"] = "Both";
    config["devices"][0]["options"]["Edge Count Debounce Channel2"]["value"] = 7;
    auto logger = start();
    ASSERT_TRUE(wait_for_raw("")); // any value
    EXPECT_EQ(first.requests("set_configuration").size(), 4u);
    EXPECT_EQ(first.get("get_configuration", 1), (json{{"direction", "o"}, {"value", true}}));
    EXPECT_EQ(first.get("get_edge_count_configuration", 2), (json{{"edge_type", 2}, {"debounce", 7}}));

    // Configuring an edge counter resets it to 0. Neither an enumeration by another client nor the restart of another
    // device may cause that.
    IPConnection other;
    other.connect("127.0.0.1", simulator.port());
    if (GetParam())
        other.authenticate("sesame");
    other.enumerate();
    simulator.unplug("xyz");
    simulator.plug<QuorbletIO4V2>("xyz").wait_for_request("set_edge_count_configuration");
    logger->stop();
    EXPECT_EQ(first.requests("set_edge_count_configuration").size(), 4u);
    EXPECT_EQ(second.requests("set_edge_count_configuration").size(), 4u);
}

TEST_P(DataLoggerRun, ContinuesWhenTheDaemonIsBack) {
    auto &device = simulator.plug<QuorbletAmbientLight>("abc");
    device.set("get_illuminance", 111);
    config["devices"] = {make_entry<QuorbletAmbientLight>("abc", {"Illuminance"})};
    auto logger = start();
    ASSERT_TRUE(wait_for_raw("111"));

    EventRecorder events(EventLogger::INFO);
    simulator.refuse_connections(true);
    simulator.close_connections();
    ASSERT_TRUE(wait_for_raw("ERROR[Ambient Light Quorblet-Illuminance]: Not connected (-8)"));
    device.set("get_illuminance", 222);
    simulator.refuse_connections(false);
    ASSERT_TRUE(wait_for_raw("222"));
    logger->stop();
    const std::string address = "127.0.0.1:" + std::to_string(simulator.port());
    EXPECT_EQ(events.count("WARNING Connection to " + address + " is lost, trying to reconnect"), 1u);
    EXPECT_EQ(events.count("INFO Connection to " + address + " is back"), 1u);
}

// The logger isn't told which devices have restarted while the connection was down.
TEST_P(DataLoggerRun, NoValueIsMeasuredWithLostOptions) {
    auto &restarted = simulator.plug<QuorbletAmbientLightV2>("abc"), &counter = simulator.plug<QuorbletIO4V2>("xyz");
    restarted.live("get_illuminance", [&] { return restarted.get("get_configuration")["integration_time"]; });
    for (const char *absent : {"de1", "de2", "de3"}) // each call to an absent device takes a second
        config["devices"].push_back(make_entry<QuorbletAmbientLightV2>(absent, {"Illuminance"}));
    config["devices"].push_back(make_entry<QuorbletAmbientLightV2>("abc", {"Illuminance"}, 0.001));
    config["devices"].back()["options"]["Integration Time"]["value"] = "400ms";
    config["devices"].push_back(make_entry<QuorbletIO4V2>("xyz", {"Edge Count (Channel2)"}));
    auto logger = start();
    const std::string integration_time = std::to_string(QuorbletAmbientLightV2::INTEGRATION_TIME_400MS);
    ASSERT_TRUE(wait_for_raw(integration_time));
    ASSERT_TRUE(simulator.wait_for([&] { return counter.requests("set_edge_count_configuration").size() == 4; }));
    counter.store("get_edge_count", 40, {2, false});
    ASSERT_TRUE(wait_for_raw("40"));

    simulator.refuse_connections(true);
    simulator.close_connections();
    ASSERT_TRUE(wait_for_raw("Not connected (-8)"));
    restarted.restart();
    samples.clear();
    simulator.refuse_connections(false);
    EXPECT_TRUE(wait_for_raw(integration_time));
    EXPECT_TRUE(wait_for_raw("40"));
    logger->stop();
    for (const CSVData &sample : samples.items())
        EXPECT_THAT(sample.raw_data, AnyOf(StartsWith("ERROR"), sample.uid == "abc" ? integration_time : "40"));
    EXPECT_EQ(counter.requests("set_configuration").size(), 4u);
}

// With two entries, a call is nearly always on its way when the device restarts.
TEST_F(DataLoggerTest, RepeatsMeasurementsAfterARestart) {
    auto &device = simulator.plug<QuorbletAmbientLightV2>("abc");
    device.live("get_illuminance", [&] { return device.get("get_configuration")["integration_time"]; });
    json entry = make_entry<QuorbletAmbientLightV2>("abc", {"Illuminance"}, 0.0001);
    entry["options"]["Integration Time"]["value"] = "400ms";
    config["devices"] = {entry, entry};
    auto logger = start();
    const std::string integration_time = std::to_string(QuorbletAmbientLightV2::INTEGRATION_TIME_400MS);
    ASSERT_TRUE(wait_for_raw(integration_time));
    for (int i = 0; i < 100; ++i) {
        device.wait_for_request("set_configuration");
        device.restart();
    }
    device.wait_for_request("set_configuration");
    logger->stop();
    for (const CSVData &sample : samples.items())
        ASSERT_EQ(sample.raw_data, integration_time);
}

TEST_F(DataLoggerTest, LogsWhenOptionsAreAppliedLate) {
    EventRecorder events(EventLogger::INFO);
    auto &device = simulator.plug<QuorbletAmbientLightV2>("abc");
    device.misbehave({.silent = true});
    config["devices"] = {make_entry<QuorbletAmbientLightV2>("abc", {"Illuminance"})};
    auto logger = start();
    ASSERT_TRUE(
        events.wait_for("WARNING Could not apply options for \"Ambient Light Quorblet 2.0\" with UID \"abc\": "));
    device.misbehave({});
    EXPECT_TRUE(events.wait_for("INFO Applied options for \"Ambient Light Quorblet 2.0\" with UID \"abc\""));
}

// The daemon may hang or end while the logger is authenticating.
TEST_F(DataLoggerTest, DoesNotGiveUpWhenAuthenticationIsInterrupted) {
    simulator.set_secret("sesame");
    config["hosts"]["default"]["secret"] = "sesame";
    auto &device = simulator.plug<QuorbletAmbientLight>("abc");
    device.set("get_illuminance", 111);
    config["devices"] = {make_entry<QuorbletAmbientLight>("abc", {"Illuminance"})};
    auto logger = start();
    ASSERT_TRUE(wait_for_raw("111"));

    simulator.set_manners({.stop_reading = true});
    simulator.close_connections();
    ASSERT_TRUE(events.wait_for("WARNING Could not authenticate yet, trying again"));
    simulator.close_connections();
    device.set("get_illuminance", 222);
    simulator.set_manners({});
    EXPECT_TRUE(wait_for_raw("222"));
    logger->stop();
    EXPECT_EQ(events.count("CRITICAL Could not authenticate after auto-reconnect"), 0u);

    logger = start();
    simulator.set_secret("changed");
    simulator.close_connections();
    EXPECT_TRUE(events.wait_for("CRITICAL Could not authenticate after auto-reconnect"));
}

// A tunnel accepts connections even if the daemon behind it is down, and closes them at once.
TEST_F(DataLoggerTest, DoesNotMistakeATunnelForTheDaemon) {
    ScriptedPeer tunnel;
    config["hosts"]["default"]["port"] = tunnel.port();
    config["hosts"]["default"]["secret"] = "sesame";
    auto logger = start();
    const auto started = std::chrono::steady_clock::now();
    for (int i = 0; i < 4; ++i)
        tunnel.accept().close();
    EXPECT_GT(std::chrono::steady_clock::now() - started, 2900ms) << "floods the tunnel";
    ScriptedPeer::Session session = tunnel.accept();
    Bytes question = session.receive();
    const auto answered = std::chrono::steady_clock::now();
    session.send(answer_to(question, {}, 1));
    session.receive();
    EXPECT_GT(std::chrono::steady_clock::now() - answered, 900ms) << "floods the daemon";
    logger->stop();
    EXPECT_THAT(events.messages(), Not(Contains(HasSubstr("CRITICAL"))));

    config["hosts"]["default"]["secret"] = nullptr;
    config["devices"] = {make_entry<QuorbletAmbientLight>("abc", {})};
    EventRecorder events(EventLogger::INFO);
    logger = start();
    for (int i = 0; i < 3; ++i)
        tunnel.accept().close();
    session = tunnel.accept();
    question = session.receive();
    EXPECT_THAT(events.messages(), Not(Contains(HasSubstr("is back"))));
    session.send(answer_to(question, Bytes(25)));
    EXPECT_TRUE(events.wait_for("is back"));
    logger->stop();
    EXPECT_THAT(events.messages(), Contains(HasSubstr("is lost")).Times(1));
}

TEST_F(DataLoggerTest, WarnsWhenNothingWillBeLogged) {
    simulator.plug<QuorbletAmbientLight>("abc");
    config["devices"] = {make_entry<QuorbletAmbientLight>("abc", {})};
    start()->stop();
    EXPECT_EQ(events.messages(),
              std::vector<std::string>{"WARNING Nothing will be logged, since the interval of every value is 0 (off)"});
    events.clear();
    config["devices"] = json::array();
    start()->stop();
    EXPECT_EQ(events.messages(),
              std::vector<std::string>{"WARNING Nothing will be logged, since there is no device to log"});
    events.clear();
    config["devices"] = {make_entry<QuorbletAmbientLight>("abc", {"Illuminance"})};
    start_logger(config)->stop();
    EXPECT_EQ(events.messages(),
              std::vector<std::string>{"WARNING Nothing will be logged, since writing to a CSV file is switched off"});
}

TEST_F(DataLoggerTest, StopsInTimeWithADeadDevice) {
    auto &device = simulator.plug<QuorbletIO4V2>("abc");
    std::vector<std::string> values;
    for (const ValueSpec &value : device_specs().at(QuorbletIO4V2::DEVICE_DISPLAY_NAME).values)
        values.push_back(value.name);
    for (int i = 0; i < 10; ++i) // all share one device object, so their 60 calls run one at a time, a second each
        config["devices"].push_back(make_entry<QuorbletIO4V2>("abc", values, 0.01));
    auto logger = start();
    ASSERT_TRUE(wait_for_raw(""));
    device.misbehave({.silent = true});
    ASSERT_TRUE(wait_for_raw("ERROR"));
    auto start = std::chrono::steady_clock::now();
    logger->stop();
    EXPECT_LT(std::chrono::steady_clock::now() - start, 30s);
}

TEST_F(DataLoggerTest, StartsAndStopsInTimeWithManyAbsentDevices) {
    for (char letter = 'a'; letter <= 'z'; ++letter) // each call to an absent device takes a second
        config["devices"].push_back(make_entry<QuorbletIO4V2>(std::string("ab") + letter, {"Value"}));
    auto start = std::chrono::steady_clock::now();
    start_logger(config);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 15s);
}

TEST_F(DataLoggerTest, EntriesWithOneUidShareTheDevice) {
    simulator.plug<QuorbletAmbientLight>("abc").set("get_illuminance", 111);
    config["devices"] = {make_entry<QuorbletAmbientLight>("abc", {"Illuminance"}),
                         make_entry<QuorbletAmbientLight>("1abc", {"Illuminance"}), // the same number as "abc"
                         make_entry<QuorbletAccelerometer>("abc", {"Temperature"}),
                         make_entry<QuorbletAccelerometer>("", {"Temperature"})};
    auto logger = start();
    for (std::string uid : {"abc", "1abc"})
        EXPECT_TRUE(samples.wait_for([&](const CSVData &sample) { return sample.uid == uid; }));
    logger->stop();
    EXPECT_THAT(samples.items(), Each(testing::Field(&CSVData::raw_data, "111")));
    EXPECT_THAT(events.messages(),
                ElementsAre("WARNING Ignoring \"Accelerometer Quorblet\" with UID \"abc\", which is already used for "
                            "\"Ambient Light Quorblet\"",
                            "WARNING Ignoring \"Accelerometer Quorblet\" with empty UID"));
}

TEST_F(DataLoggerTest, LosesNoSerialInput) {
    auto &device = simulator.plug<QuorbletRS232V2>("abc");
    config["devices"] = {make_entry<QuorbletRS232V2>("abc", {"Input"}, 0.5)};
    auto logger = start();
    device.wait_for_request("enable_read_callback");
    device.callback("CALLBACK_READ", "a\\b\r\n\x01");
    device.callback("CALLBACK_READ_LOW_LEVEL", {100, 60, std::string(60, 'x')}); // the first chunk is missing
    simulator.unplug("abc");
    simulator.plug<QuorbletRS232V2>("abc").wait_for_request("enable_read_callback");
    ASSERT_TRUE(wait_for_raw("a\\\\b\\r\\n."));
    EXPECT_TRUE(samples.wait_for([](const CSVData &sample) { return sample.raw_data.empty(); }));
    logger->stop();
    EXPECT_THAT(events.messages(), IsEmpty());
}

TEST_F(DataLoggerTest, KeepsSerialInputWhenAViewerLeavesItsTab) {
    auto &device = simulator.plug<QuorbletRS232V2>("abc");
    config["devices"] = {make_entry<QuorbletRS232V2>("abc", {"Input"})};
    auto logger = start();
    device.wait_for_request("enable_read_callback");

    IPConnection viewer;
    viewer.connect("127.0.0.1", simulator.port());
    const QuorbletRS232V2 line("abc", viewer);
    line.disable_read_callback();
    device.wait_for_request("enable_read_callback");
    line.write({'h', 'e', 'a', 'r', 'd'});
    EXPECT_TRUE(wait_for_raw("heard"));
}

TEST_F(DataLoggerTest, LogsNoValuesOfAnotherKindOfDevice) {
    simulator.plug<QuorbletAmbientLight>("abc").set("get_illuminance", 111);
    config["devices"] = {make_entry<QuorbletAmbientLight>("abc", {"Illuminance"})};
    auto logger = start();
    ASSERT_TRUE(wait_for_raw("111"));
    simulator.unplug("abc");
    simulator.plug<QuorbletAmbientLightV2>("abc").set("get_illuminance", 222);
    EXPECT_TRUE(wait_for_raw("This UID belongs to another device: Ambient Light Quorblet 2.0 (-15)"));
    logger->stop();
    EXPECT_THAT(samples.items(), Not(Contains(testing::Field(&CSVData::raw_data, "222"))));
}

TEST_F(DataLoggerTest, ShowsSamplesWhenTheCsvFileFails) {
    simulator.plug<QuorbletAmbientLight>("abc").set("get_illuminance", 111);
    config["devices"] = {make_entry<QuorbletAmbientLight>("abc", {"Illuminance"})};
    config["data"]["csv"] = {{"enabled", true}, {"file_name", "/dev/full"}};
    auto logger = start();
    EXPECT_TRUE(events.wait_for("CRITICAL [Job:CSV-Writer] Could not write to /dev/full: No space left on device"));
    samples.clear();
    EXPECT_TRUE(wait_for_raw("111"));
    logger->stop();
}

TEST_P(DataLoggerRun, LogsErrorsWithAWrongSecret) {
    simulator.plug<QuorbletAmbientLight>("abc");
    config["devices"] = {make_entry<QuorbletAmbientLight>("abc", {"Illuminance"})};
    config["hosts"]["default"]["secret"] = "wrong";
    auto logger = start();
    EXPECT_TRUE(wait_for_raw("ERROR[Ambient Light Quorblet-Illuminance]: Not connected (-8)"));
    EXPECT_TRUE(events.wait_for("CRITICAL Could not authenticate"));
    logger->stop();
}

TEST_F(DataLoggerTest, DoesNotStartWithoutADaemon) {
    simulator.refuse_connections(true);
    EXPECT_EQ(start(), nullptr);
    ASSERT_EQ(events.messages().size(), 2u);
    EXPECT_THAT(events.messages()[0], HasSubstr("CRITICAL A critical error occur: Could not connect to 127.0.0.1:"));
    EXPECT_THAT(events.messages()[1], HasSubstr("CRITICAL ERROR[DL-42]: A critical error occur: Could not connect to"));
}

TEST_P(DataLoggerRun, WritesALogFileOnlyWhileTheConfigurationSaysSo) {
    TemporaryDirectory directory;
    std::string path = directory / "events.log";
    config["debug"]["log"] = {{"enabled", true}, {"file_name", path}, {"level", "info"}};
    start()->stop();
    std::string text = read_text(path);
    EXPECT_THAT(text, HasSubstr("DataLogger is running..."));
    EXPECT_EQ(text.find("sesame"), text.npos);
    config["debug"]["log"]["enabled"] = false;
    start()->stop();
    EXPECT_EQ(read_text(path), text);
}

} // namespace
