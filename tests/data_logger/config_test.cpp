#include <sys/stat.h>

#include <gmock/gmock.h>

#include "bindings/quorblet_accelerometer.h"
#include "bindings/quorblet_ambient_light.h"
#include "bindings/quorblet_io4_v2.h"
#include "data_logger/config_validator.h"
#include "tests/data_logger/support.h"
#include "tests/support/file_size_limit.h"

using nlohmann::json;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;

namespace {

std::vector<std::string> find_faults(json config) {
    EventRecorder events(EventLogger::CRITICAL);
    bool valid = ConfigValidator(config).validate();
    std::vector<std::string> faults;
    for (const std::string &message : events.messages())
        faults.push_back(message.substr(std::string("CRITICAL ").size()));
    EXPECT_EQ(valid, faults.empty());
    return faults;
}

json make_full_config() {
    json config = make_config();
    config["devices"] = {make_entry<QuorbletAccelerometer>("abc", {"Acceleration"}),
                         make_entry<QuorbletAmbientLight>("", {}), make_entry<QuorbletIO4V2>("xyz", {})};
    return config;
}

TEST(ConfigValidator, AcceptsWhatTheProgramWritesItself) {
    json config = make_full_config();
    config["hosts"]["default"]["secret"] = "ä" + std::string(63, 'x'); // 64 characters
    config["more"] = "ignored";
    EXPECT_THAT(find_faults(config), ElementsAre());
}

TEST(ConfigValidator, FillsInWhatMayBeMissing) {
    json config = make_config();
    config["hosts"]["default"].erase("secret");
    config["data"].erase("time_format_strftime");
    EXPECT_TRUE(ConfigValidator(config).validate());
    EXPECT_EQ(config, make_config());
}

TEST(ConfigValidator, NamesEachFault) {
    struct Case {
        std::string place; // JSON pointer
        json value;        // discarded: removes the member
        std::string fault;
    };
    const json missing(json::value_t::discarded);
    const std::string acceleration = "/devices/0/values/Acceleration", rate = "/devices/0/options/Data Rate";
    const std::string debounce = "/devices/2/options/Edge Count Debounce Channel1";
    const Case cases[] = {
        {"/hosts", missing, R"(Config has no "hosts" section)"},
        {"/hosts", 1, R"("hosts" section is not a dict)"},
        {"/hosts/default", missing, "Config has no default host"},
        {"/hosts/default/name", missing, R"(Host "default" has no name)"},
        {"/hosts/default/name", 1, R"(Name of host "default" is not a string)"},
        {"/hosts/default/name", "", R"(Name of host "default" is empty)"},
        {"/hosts/default/port", missing, R"(Host "default" has no port)"},
        {"/hosts/default/port", 4223.0, R"(Port of host "default" is not an int)"},
        {"/hosts/default/port", true, R"(Port of host "default" is not an int)"},
        {"/hosts/default/port", 0, R"(Port of host "default" is out-of-range)"},
        {"/hosts/default/port", 65536, R"(Port of host "default" is out-of-range)"},
        {"/hosts/default/secret", 1, R"(Secret of host "default" is not a string)"},
        {"/hosts/default/secret", std::string(65, 'x'), R"(Secret of host "default" is too long)"},
        {"/data", missing, R"(Config has no "data" section)"},
        {"/data/time_format", missing, R"("data" section has no "time_format" member)"},
        {"/data/time_format", 1, R"("data/time_format" is not a string)"},
        {"/data/time_format", "fr", R"(Invalid "data/time_format" value: fr)"},
        {"/data/time_format_strftime", 1, R"("data/time_format_strftime" is not a string)"},
        {"/data/csv", missing, R"(Config has no "data/csv" section)"},
        {"/data/csv/enabled", missing, R"("data/csv" section has no "enabled" member)"},
        {"/data/csv/enabled", 1, R"("data/csv/enabled" is not an bool)"},
        {"/data/csv/file_name", missing, R"("data/csv" section has no "file_name" member)"},
        {"/data/csv/file_name", 1, R"("data/csv/file_name" is not an string)"},
        {"/data/csv/file_name", "", R"("data/csv/file_name" is empty)"},
        {"/debug", missing, R"(Config has no "debug" section)"},
        {"/debug/time_format", missing, R"("debug" section has no "time_format" member)"},
        {"/debug/time_format", 1, R"("debug/time_format" is not a string)"},
        {"/debug/time_format", "de-msec", R"(Invalid "debug/time_format" value: de-msec)"},
        {"/debug/log", missing, R"(Config has no "debug/log" section)"},
        {"/debug/log/enabled", missing, R"("debug/log" section has no "enabled" member)"},
        {"/debug/log/enabled", 1, R"("debug/log/enabled" is not an bool)"},
        {"/debug/log/file_name", missing, R"("debug/log" section has no "file_name" member)"},
        {"/debug/log/file_name", 1, R"("debug/log/file_name" is not an string)"},
        {"/debug/log/file_name", "", R"("debug/log/file_name" is empty)"},
        {"/debug/log/level", missing, R"("debug/log" section has no "level" member)"},
        {"/debug/log/level", 1, R"("debug/log/level" is not a string)"},
        {"/debug/log/level", "loud", R"(Invalid "debug/log/level" value: loud)"},
        {"/devices", missing, R"(Config has no "devices" section)"},
        {"/devices", json::object(), R"("devices" section is not a list)"},
        {"/devices/0/uid", missing, "Device has no UID"},
        {"/devices/0/uid", 1, "Device UID is not a string"},
        {"/devices/0/uid", "aOl", "Invalid device UID: aOl"},
        {"/devices/0/uid", "1", "Device UID is out-of-range: 1"},
        {"/devices/0/uid", "7xwQ9h", "Device UID is out-of-range: 7xwQ9h"},
        {"/devices/0/uid", std::string(20, 'z'), "Device UID is out-of-range: zzzzzzzzzzzzzzzzzzzz"},
        {"/devices/0/name", missing, R"(Device "abc" has no name)"},
        {"/devices/0/name", 1, R"(Name of device "abc" is not a string)"},
        {"/devices/0/name", "", R"(Device "abc" has empty name)"},
        {"/devices/0/name", "{0}", R"(Device "abc" has unknwon name: {0})"},
        {"/devices/0/host", missing, R"(Device "abc" has no host)"},
        {"/devices/0/host", 1, R"(Host of device "abc" is not a string)"},
        {"/devices/0/host", "", R"(Host of device "abc" is empty)"},
        {"/devices/1/host", "other", R"(Host of device "" is unknown: other)"},
        {"/devices/0/values", missing, R"(Device "abc" has no values)"},
        {"/devices/0/values", 1, R"("values" of device "abc" is not a dict)"},
        {"/devices/0/values", json::object(), R"("values" of device "abc" is empty)"},
        {acceleration, missing, R"(Value "Acceleration" of device "abc" is missing)"},
        {acceleration + "/interval", missing, R"(Value "Acceleration" of device "abc" has no interval)"},
        {acceleration + "/interval", "1",
         R"(Interval of value "Acceleration" of device "abc" is neiter an int nor a float)"},
        {acceleration + "/interval", -0.5, R"(Interval of value "Acceleration" of device "abc" is ouf-of-range)"},
        {acceleration + "/subvalues", missing, R"(Value "Acceleration" of device "abc" has no subvalues)"},
        {acceleration + "/subvalues", 1, R"(Subvalues of value "Acceleration" of device "abc" is not a dict)"},
        {acceleration + "/subvalues/Y", missing, R"(Subvalue "Y" of value "Acceleration" of device "abc" is missing)"},
        {acceleration + "/subvalues/Y", 1, R"(Subvalue "Y" of value "Acceleration" of device "abc" is not a bool)"},
        {"/devices/0/options", missing, R"(Device "abc" has no options)"},
        {"/devices/0/options", 1, R"("options" of device "abc" is not a dict)"},
        {"/devices/0/options", json::object(), R"("options" of device "abc" is empty)"},
        {rate, missing, R"(Option "Data Rate" of device "abc" is missing)"},
        {rate + "/value", missing, R"(Option "Data Rate" of device "abc" has no value)"},
        {rate + "/value", 1, R"(Value of option "Data Rate" of device "abc" is not a string)"},
        {rate + "/value", "8g", R"(Value of option "Data Rate" of device "abc" is invalid: 8g)"},
        {debounce + "/value", 1.5, R"(Value of option "Edge Count Debounce Channel1" of device "xyz" is not an int)"},
        {debounce + "/value", 256, R"(Value of option "Edge Count Debounce Channel1" of device "xyz" is invalid: 256)"},
        {debounce + "/value", UINT64_MAX,
         R"(Value of option "Edge Count Debounce Channel1" of device "xyz" is invalid: 18446744073709551615)"},
    };
    for (const auto &[place, value, fault] : cases) {
        json config = make_full_config();
        json::json_pointer pointer(place);
        if (value.is_discarded())
            config[pointer.parent_pointer()].erase(pointer.back());
        else
            config[pointer] = value;
        std::vector<std::string> faults = find_faults(config);
        if (place == "/hosts" || place == "/hosts/default") // the devices' hosts are then unknown, too
            faults.erase(faults.begin() + 1, faults.end() - 1), faults.back() = "Validation found 1 errors";
        EXPECT_THAT(faults, ElementsAre(fault, "Validation found 1 errors")) << place;
    }
}

TEST(ConfigValidator, FindsAllFaultsInOneGo) {
    json config = make_full_config();
    config["hosts"]["default"] = {{"secret", 5}};
    config["hosts"]["cellar"] = {{"name", ""}, {"port", -1}};
    config["data"] = {{"time_format", ""}, {"csv", {{"enabled", "yes"}}}};
    config["debug"] = {{"log", {{"enabled", nullptr}, {"file_name", ""}, {"level", "INFO"}}}};
    json &device = config["devices"][0];
    device["host"] = "attic";
    device["values"]["Acceleration"] = {{"interval", "often"}};
    device["values"].erase("Temperature");
    device["options"]["Data Rate"]["value"] = "4g";
    device["options"]["Full Scale"] = json::object();
    config["devices"][1]["uid"] = "0";
    config["devices"][2] = {{"uid", "xyz"}};
    EXPECT_THAT(find_faults(config),
                ElementsAreArray({
                    R"(Name of host "cellar" is empty)",
                    R"(Port of host "cellar" is out-of-range)",
                    R"(Host "default" has no name)",
                    R"(Host "default" has no port)",
                    R"(Secret of host "default" is not a string)",
                    R"(Invalid "data/time_format" value: )",
                    R"("data/csv/enabled" is not an bool)",
                    R"("data/csv" section has no "file_name" member)",
                    R"("debug" section has no "time_format" member)",
                    R"("debug/log/enabled" is not an bool)",
                    R"("debug/log/file_name" is empty)",
                    R"(Invalid "debug/log/level" value: INFO)",
                    R"(Host of device "abc" is unknown: attic)",
                    R"(Interval of value "Acceleration" of device "abc" is neiter an int nor a float)",
                    R"(Value "Acceleration" of device "abc" has no subvalues)",
                    R"(Value "Temperature" of device "abc" is missing)",
                    R"(Value of option "Data Rate" of device "abc" is invalid: 4g)",
                    R"(Option "Full Scale" of device "abc" has no value)",
                    "Invalid device UID: 0",
                    R"(Device "xyz" has no name)",
                    "Validation found 20 errors",
                }));
    EXPECT_THAT(find_faults(json::object()),
                ElementsAre(R"(Config has no "hosts" section)", R"(Config has no "data" section)",
                            R"(Config has no "debug" section)", R"(Config has no "devices" section)",
                            "Validation found 4 errors"));
}

// Replaces one value after the other by values of each type, and validates the results.
void replace_everywhere(const json &original, const json::json_pointer &place, const json &config) {
    for (const json &value : {json(), json(true), json(7), json(0.5), json("text"), json::array({1}), json{{"a", 1}}}) {
        json changed = config;
        changed[place] = value;
        ConfigValidator(changed).validate(); // must return
    }
    for (const auto &[key, member] : original.items()) {
        if (original.is_structured())
            replace_everywhere(member, original.is_array() ? place / size_t(std::stoi(key)) : place / key, config);
    }
}

TEST(ConfigValidator, SurvivesAnyTypeAnywhere) {
    replace_everywhere(make_full_config(), json::json_pointer(), make_full_config());
}

TEST(Config, IsStoredInSortedReadableFormForItsOwnerOnly) {
    TemporaryDirectory directory;
    std::string path = directory / "config.json";
    write_text(path, "old and much longer than what replaces it, so that a rest would show");
    chmod(path.c_str(), 0644);
    json config = {{"b", {1, 2.0, 0.5}}, {"a", {{"µ", nullptr}}}};
    EXPECT_TRUE(save_config(config, path));
    EXPECT_EQ(read_text(path), "{\n  \"a\": {\n    \"µ\": null\n  },\n  \"b\": [\n    1,\n    2.0,\n    0.5\n  ]\n}");
    struct stat status;
    stat(path.c_str(), &status);
    EXPECT_EQ(status.st_mode & 0777, 0600u);

    EXPECT_TRUE(save_config(make_full_config(), path));
    EXPECT_EQ(load_and_validate_config(path), make_full_config());
}

TEST(Config, AFailedSaveKeepsTheOldFile) {
    TemporaryDirectory directory;
    std::string path = directory / "config.json";
    write_text(path, "old");
    EventRecorder events;
    EXPECT_FALSE(save_config("\xff", path)); // not UTF-8
    EXPECT_EQ(read_text(path), "old");
    EXPECT_FALSE(save_config(make_config(), directory / "missing/config.json"));
    {
        FileSizeLimit full_disk(100);
        EXPECT_FALSE(save_config(make_config(), path));
    }
    EXPECT_EQ(read_text(path), "old");
    EXPECT_THAT(events.messages(), testing::Each(HasSubstr("CRITICAL Could not write config file as JSON: ")));
    EXPECT_EQ(events.messages().size(), 3u);
}

TEST(Config, IsEmptyIfTheFileIsInvalid) {
    TemporaryDirectory directory;
    write_text(directory / "empty.json", "");
    write_text(directory / "deep.json", std::string(200'000, '[') + std::string(200'000, ']'));
    write_text(directory / "invalid.json", "[]");
    EventRecorder events;
    EXPECT_EQ(load_and_validate_config(directory / "empty.json"), std::nullopt);
    EXPECT_EQ(load_and_validate_config(directory / "missing.json"), std::nullopt);
    EXPECT_EQ(load_and_validate_config(directory / "."), std::nullopt);
    EXPECT_EQ(load_and_validate_config(directory / "deep.json"), std::nullopt);
    EXPECT_THAT(events.messages(), testing::Each(HasSubstr("CRITICAL Could not parse config file as JSON: ")));
    EXPECT_EQ(events.messages().size(), 4u);
    EXPECT_EQ(load_and_validate_config(directory / "invalid.json"), std::nullopt);
}

// Earlier versions on Windows wrote Windows-1252, for example if the home folder contained an umlaut.
TEST(Config, IsReadInTheEncodingOfWindows) {
    TemporaryDirectory directory;
    json config = make_full_config();
    config["data"]["csv"]["file_name"] = "C:/Users/J?rg/data.csv";
    std::string text = config.dump();
    text.replace(text.find('?'), 1, "\xf6");
    write_text(directory / "config.json", text);
    config["data"]["csv"]["file_name"] = "C:/Users/Jörg/data.csv";
    EXPECT_EQ(load_and_validate_config(directory / "config.json"), config);
}

TEST(Config, TheSecretOfABrokenFileIsNotLogged) {
    TemporaryDirectory directory;
    for (std::string text : {R"({"secret" "sesame"})", R"({"secret": "sesame)", R"({"secret": "sesame\q"})",
                             R"({"secret": "sesame")", R"({"secret": sesame})"}) {
        write_text(directory / "config.json", text);
        EventRecorder events;
        EXPECT_EQ(load_and_validate_config(directory / "config.json"), std::nullopt);
        ASSERT_EQ(events.messages().size(), 1u);
        EXPECT_THAT(events.messages()[0], testing::Not(HasSubstr("sesame")));
    }
}

} // namespace
