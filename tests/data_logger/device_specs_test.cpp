#include "data_logger/device_specs.h"

#include <gmock/gmock.h>

#include "bindings/ip_connection.h"
#include "bindings/quorblet_can_v2.h"
#include "bindings/quorblet_color.h"
#include "bindings/quorblet_color_v2.h"
#include "bindings/quorblet_gps.h"
#include "bindings/quorblet_gps_v2.h"
#include "bindings/quorblet_industrial_ptc.h"
#include "bindings/quorblet_io16.h"
#include "bindings/quorblet_io4_v2.h"
#include "bindings/quorblet_laser_range_finder_v2.h"
#include "bindings/quorblet_multi_touch.h"
#include "bindings/quorblet_outdoor_weather.h"
#include "bindings/quorblet_remote_switch_v2.h"
#include "bindings/uid.h"
#include "data_logger/data_logger.h"
#include "simulator/simulator.h"
#include "tests/data_logger/support.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// The catalogue lists for each kind its values with the calls that read them, its options, and the calls that apply
// them. In these calls, the name of an option stands for its argument.
const json &catalogue() {
    static const json catalogue = json::parse(read_text(CATALOGUE));
    return catalogue;
}

// Configures devices that otherwise refuse to return a value.
void prepare(SimulatedDevice &device) {
    std::string_view kind = device.device_class().class_name;
    if (kind == "QuorbletGPS")
        device.set("get_status", {{"fix", QuorbletGPS::FIX_3D_FIX}});
    if (kind == "QuorbletGPSV2")
        device.set("get_satellite_system_status_low_level", {{"fix", QuorbletGPSV2::FIX_3D_FIX}});
    if (kind.find("PTC") != kind.npos)
        device.set("is_sensor_connected", true);
    if (kind == "QuorbletOutdoorWeather") {
        device.set("get_station_identifiers", {12});
        device.set("get_sensor_identifiers", {7});
    }
}

// Returns the call in the form of the catalogue: ["get_edge_count", 3, false].
json describe_call(const Request &request, const DeviceClass &device_class) {
    std::string_view form = device_class.find_function(request.function)->request;
    json call = payload_to_list(json_to_payload(request.values, form), form);
    call.insert(call.begin(), request.function.substr(0, request.function.find("_low_level")));
    return call;
}

json describe(const OptionSpec &option) {
    json row = {{"name", option.name}};
    std::visit([&](const auto &type) { row["default"] = type.preset; }, option.type);
    if (auto integer = std::get_if<IntOption>(&option.type)) {
        row["range"] = {integer->minimum, integer->maximum};
        row["suffix"] = integer->suffix;
    } else if (auto choice = std::get_if<ChoiceOption>(&option.type)) {
        for (const Choice &item : choice->choices)
            row["choices"].push_back(item.label);
    }
    return row;
}

// Throws if found is null, so that a missing name fails only one test and doesn't crash the program.
template <class T> const T &existing(const T *found) {
    if (!found)
        throw std::out_of_range("There is none of that name");
    return *found;
}

class DeviceSpecsTest : public testing::Test {
protected:
    DeviceSpecsTest() { connection.connect("127.0.0.1", simulator.port()); }

    SimulatedDevice &plug(const KindSpec &kind) {
        SimulatedDevice &device = simulator.plug(*find_device_class(kind.identifier), "abc");
        prepare(device);
        return device;
    }

    template <class Kind> std::vector<std::string> read(const std::string &value) {
        const KindSpec &kind = device_specs().at(Kind::DEVICE_DISPLAY_NAME);
        return existing(kind.find_value(value)).read(*kind.create("abc", connection)).at(0).texts;
    }

    // Returns the error message if the value can't be read.
    template <class Kind> std::string try_to_read(const std::string &value) {
        try {
            return read<Kind>(value).at(0);
        } catch (const std::exception &exception) {
            return exception.what();
        }
    }

    Simulator simulator;
    IPConnection connection;
};

TEST_F(DeviceSpecsTest, ReadsEveryValueWithItsCall) {
    for (const auto &[name, kind] : device_specs())
        EXPECT_TRUE(catalogue().contains(name)) << name << " is missing in catalogue.json";
    for (const auto &[name, expected] : catalogue().items()) {
        ASSERT_TRUE(device_specs().contains(name)) << "No device_specs_*.cpp has a row for " << name;
        const KindSpec &kind = device_specs().at(name);
        SimulatedDevice &simulated = plug(kind);
        auto device = kind.create("abc", connection);
        json values;
        for (const ValueSpec &value : kind.values) {
            ReadingPart part = value.read(*device).at(0);
            EXPECT_GE(part.texts.size(), std::max<size_t>(value.subvalues.size(), 1)) << name << " " << value.name;
            std::vector<Request> requests = simulated.requests();
            json row = {
                {"name", value.name},
                {"call", requests.empty() ? json::array() : describe_call(requests.back(), simulated.device_class())}};
            if (!part.key.empty())
                row["key"] = part.key;
            if (value.subvalues.empty())
                row["unit"] = value.unit;
            for (const Subvalue &subvalue : value.subvalues)
                row["subvalues"].push_back({subvalue.name, subvalue.unit});
            values.push_back(row);
        }
        EXPECT_EQ(values, expected.at("values")) << name;
        simulator.unplug("abc");
    }
}

// Returns an argument for the option, and the value that the request has to contain for it. Varies with round.
std::pair<int, json> pick(const OptionSpec &option, const json &expected, int round) {
    if (auto choice = std::get_if<ChoiceOption>(&option.type)) {
        size_t i = size_t(round) % choice->choices.size();
        return {choice->choices[i].argument, expected.at("arguments").at(i)};
    }
    if (auto integer = std::get_if<IntOption>(&option.type)) {
        int step = int(round % (int64_t(integer->maximum) - integer->minimum + 1));
        int argument = round % 2 ? integer->maximum - step : integer->minimum + step;
        return {argument, argument};
    }
    return {round % 2, round % 2 == 1};
}

json fill_in(const json &call, const std::map<std::string, json> &arguments) {
    json result = json::array();
    for (const json &item : call) {
        if (item.is_array())
            result.push_back(fill_in(item, arguments));
        else if (!item.is_string() || !arguments.contains(item))
            result.push_back(item);
        else if (const json &argument = arguments.at(item); argument.is_array())
            result.insert(result.end(), argument.begin(), argument.end());
        else
            result.push_back(argument);
    }
    return result;
}

TEST_F(DeviceSpecsTest, AppliesEveryOptionWithItsCall) {
    for (const auto &[name, kind] : device_specs()) {
        json expected = catalogue().at(name).value("options", json::array()), options = json::array();
        for (const OptionSpec &option : kind.options)
            options.push_back(describe(option));
        json described = expected;
        for (json &option : described)
            option.erase("arguments");
        EXPECT_EQ(options, described) << name;
        EXPECT_EQ(bool(kind.apply), !options.empty()) << name;
        if (options.empty() || options != described)
            continue;

        SimulatedDevice &simulated = plug(kind);
        auto device = kind.create("abc", connection);
        for (int round = 0; round < 16; ++round) { // the number of items of the longest choice
            std::vector<int> arguments;
            std::map<std::string, json> by_name;
            for (size_t i = 0; i < options.size(); ++i) {
                auto [argument, sent] = pick(kind.options[i], expected[i], round + int(i));
                arguments.push_back(argument);
                by_name[kind.options[i].name] = sent;
            }
            size_t before = simulated.requests().size();
            kind.apply(*device, arguments);
            device->get_identity(); // when this returns, all requests have arrived
            json calls = json::array();
            for (const Request &request : simulated.requests()) {
                if (before > 0)
                    --before;
                else if (request.function != "get_identity")
                    calls.push_back(describe_call(request, simulated.device_class()));
            }
            if (catalogue().at(name).contains("calls")) {
                EXPECT_EQ(calls, fill_in(catalogue().at(name)["calls"], by_name)) << name;
            }
        }
        simulator.unplug("abc");
    }
}

// Configuring a counter resets it to 0, and the memory of some devices wears out.
TEST_F(DeviceSpecsTest, RestoresOnlyLostSettings) {
    for (const auto &[name, kind] : device_specs()) {
        if (kind.options.empty())
            continue;
        SimulatedDevice &simulated = plug(kind);
        auto device = kind.create("abc", connection);
        std::vector<int> arguments;
        for (const OptionSpec &option : kind.options)
            arguments.push_back(pick(option, catalogue().at(name).at("options").at(arguments.size()), 1).first);

        auto restore = [&] {
            const size_t before = simulated.requests().size();
            kind.restore(*device, arguments);
            device->get_identity(); // when this returns, all requests have arrived
            std::vector<Request> requests = simulated.requests();
            requests.erase(requests.begin(), requests.begin() + before);
            return requests;
        };
        auto is_change = [](const Request &request) {
            return request.function.starts_with("set_") || request.function.starts_with("enable_");
        };
        kind.apply(*device, arguments);
        device->get_identity();
        json state;
        for (const Request &request : restore()) {
            EXPECT_FALSE(is_change(request)) << name << " " << request.function << request.values;
            if (!is_change(request))
                state.push_back({request.function, request.values, simulated.get(request.function, request.values)});
        }
        simulated.restart();
        EXPECT_TRUE(std::ranges::any_of(restore(), is_change)) << name;
        for (const json &question : state)
            EXPECT_EQ(simulated.get(question[0].get<std::string>(), question[1]), question[2]) << name << question;
        simulator.unplug("abc");
    }
}

TEST_F(DeviceSpecsTest, LeavesSwitchedOutputsAlone) {
    auto &io = simulator.plug<QuorbletIO4V2>("abc");
    const KindSpec &kind = device_specs().at(QuorbletIO4V2::DEVICE_DISPLAY_NAME);
    auto device = kind.create("abc", connection);
    std::vector<int> arguments;
    for (const char *mode : {"Output High", "Input", "Input Pull-Up", "Output Low"})
        arguments.push_back(existing(std::get<ChoiceOption>(kind.options.at(0).type).find(mode)).argument);
    arguments.resize(kind.options.size(), 0);
    kind.apply(*device, arguments);

    const QuorbletIO4V2 other("abc", connection);
    other.set_configuration(0, 'o', false);
    other.set_configuration(1, 'o', true);
    other.set_configuration(2, 'i', false);
    other.set_configuration(3, 'i', true);
    kind.restore(*kind.create("abc", connection), arguments);
    EXPECT_EQ(io.get("get_configuration", 0), (json{{"direction", "o"}, {"value", false}}));
    EXPECT_EQ(io.get("get_configuration", 1), (json{{"direction", "o"}, {"value", true}}));
    EXPECT_EQ(io.get("get_configuration", 2), (json{{"direction", "i"}, {"value", true}}));
    EXPECT_EQ(io.get("get_configuration", 3), (json{{"direction", "o"}, {"value", false}}));
}

TEST_F(DeviceSpecsTest, ComputesArgumentsFromOptions) {
    auto &touch = simulator.plug<QuorbletMultiTouch>("abc");
    std::vector<int> arguments(13, false);
    arguments[2] = arguments[12] = true;
    arguments.push_back(77);
    const KindSpec &touch_kind = device_specs().at(QuorbletMultiTouch::DEVICE_DISPLAY_NAME);
    touch_kind.apply(*touch_kind.create("abc", connection), arguments);
    EXPECT_EQ(touch.wait_for_request("set_electrode_config").values, 0b1000000000100);
    EXPECT_EQ(touch.wait_for_request("set_electrode_sensitivity").values, 77);

    auto &laser = simulator.plug<QuorbletLaserRangeFinderV2>("xyz");
    const KindSpec &laser_kind = device_specs().at(QuorbletLaserRangeFinderV2::DEVICE_DISPLAY_NAME);
    auto device = laser_kind.create("xyz", connection);
    for (bool automatic : {true, false}) {
        laser_kind.apply(*device, std::vector<int>{true, 100, true, 5, automatic, 300});
        EXPECT_EQ(laser.wait_for_request("set_enable").values, true);
        EXPECT_EQ(describe_call(laser.wait_for_request("set_configuration"), laser.device_class()),
                  json({"set_configuration", 100, true, 5, automatic ? 0 : 300}));
    }
}

TEST_F(DeviceSpecsTest, ThrowsForMeaninglessValues) {
    auto &gps = simulator.plug<QuorbletGPS>("abc");
    gps.set("get_motion", {9000, 0});
    gps.set("get_status", {{"fix", QuorbletGPS::FIX_NO_FIX}});
    EXPECT_EQ(try_to_read<QuorbletGPS>("Coordinates"), "No fix");
    EXPECT_EQ(try_to_read<QuorbletGPS>("Motion"), "No fix");
    gps.set("get_status", {{"fix", QuorbletGPS::FIX_2D_FIX}});
    EXPECT_EQ(try_to_read<QuorbletGPS>("Motion"), "9000");
    EXPECT_EQ(try_to_read<QuorbletGPS>("Altitude"), "No 3D fix");

    simulator.unplug("abc");
    simulator.plug<QuorbletIndustrialPTC>("abc").set("is_sensor_connected", false);
    EXPECT_EQ(try_to_read<QuorbletIndustrialPTC>("Resistance"), "No sensor");

    simulator.unplug("abc");
    simulator.plug<QuorbletOutdoorWeather>("abc");
    EXPECT_EQ(try_to_read<QuorbletOutdoorWeather>("Station Data"), "No stations found");
    EXPECT_EQ(try_to_read<QuorbletOutdoorWeather>("Sensor Data"), "No sensors found");
}

TEST_F(DeviceSpecsTest, ReadsStationsByTheirNumber) {
    auto &weather = simulator.plug<QuorbletOutdoorWeather>("abc");
    weather.set("get_station_identifiers", {12, 200});
    weather.set("get_station_data", {-55, 80, 10, 20, 30, QuorbletOutdoorWeather::WIND_DIRECTION_SSE, true, 40}, 12);
    weather.set("get_station_data", {{"wind_direction", QuorbletOutdoorWeather::WIND_DIRECTION_ERROR}}, 200);
    const KindSpec &kind = device_specs().at(QuorbletOutdoorWeather::DEVICE_DISPLAY_NAME);
    Reading reading = existing(kind.find_value("Station Data")).read(*kind.create("abc", connection));
    ASSERT_EQ(reading.size(), 2u);
    EXPECT_EQ(reading[0].key, "12");
    EXPECT_THAT(reading[0].texts, ElementsAre("-55", "80", "10", "20", "30", "SSE", "True", "40"));
    EXPECT_EQ(reading[1].key, "200");
    EXPECT_EQ(reading[1].texts[5], "Wind Direction Error");
}

TEST_F(DeviceSpecsTest, ComputesValues) {
    auto &color = simulator.plug<QuorbletColor>("abc");
    color.set("get_illuminance", 1000);
    color.set("get_config", {QuorbletColor::GAIN_16X, QuorbletColor::INTEGRATION_TIME_101MS});
    EXPECT_THAT(read<QuorbletColor>("Illuminance"), ElementsAre("4332")); // 1000 * 700 / 16 / 101 = 433.17
    simulator.unplug("abc");
    auto &color_v2 = simulator.plug<QuorbletColorV2>("abc");
    color_v2.set("get_illuminance", 1000);
    color_v2.set("get_configuration", {QuorbletColorV2::GAIN_1X, QuorbletColorV2::INTEGRATION_TIME_2MS});
    EXPECT_THAT(read<QuorbletColorV2>("Illuminance"), ElementsAre("2916667"));

    simulator.unplug("abc");
    auto &io = simulator.plug<QuorbletIO16>("abc");
    io.set("get_port", 0b00000101, "a");
    io.set("get_port", 0b10000000, "b");
    EXPECT_THAT(read<QuorbletIO16>("Port A"), ElementsAre("1", "0", "1", "0", "0", "0", "0", "0"));
    EXPECT_THAT(read<QuorbletIO16>("Port B"), ElementsAre("0", "0", "0", "0", "0", "0", "0", "1"));

    simulator.unplug("abc");
    simulator.plug<QuorbletRemoteSwitchV2>("abc").set("get_remote_status_a", {1, 2, 0, 5});
    EXPECT_THAT(read<QuorbletRemoteSwitchV2>("Remote Status A"),
                ElementsAre("RemoteStatusA(house_code=1, receiver_code=2, switch_to=0, repeats=5)"));

    simulator.unplug("abc");
    simulator.plug<QuorbletCANV2>("abc").set("get_error_log_low_level",
                                             {{"read_buffer_overflow_error_occurred_length", 2},
                                              {"read_buffer_overflow_error_occurred_data", {true, false}}});
    EXPECT_EQ(read<QuorbletCANV2>("Error Log").at(11), "[True, False]");

    simulator.unplug("abc");
    auto &gps = simulator.plug<QuorbletGPS>("abc");
    gps.set("get_motion", {9000, 0});
    prepare(gps);
    gps.set("get_coordinates", {{"ns", "\xe9"}}); // Latin-1 on the device, converted to UTF-8
    EXPECT_EQ(read<QuorbletGPS>("Coordinates").at(1), "é");
}

TEST_F(DeviceSpecsTest, LogsEveryKind) {
    json config = make_config(simulator.port());
    using Column = std::array<std::string, 3>; // kind, variable and unit
    std::set<Column> expected;
    for (const auto &[name, kind] : device_specs()) {
        std::string uid = base58encode(1000 + kind.identifier);
        prepare(simulator.plug(*find_device_class(kind.identifier), uid));
        json entry = create_device_entry(kind, uid);
        for (json &value : entry["values"])
            value["interval"] = 1;
        config["devices"].push_back(entry);

        for (const json &value : catalogue().at(name).at("values")) {
            std::string variable = value.at("name");
            if (value.contains("key"))
                variable += ":" + value["key"].get<std::string>();
            if (value.contains("unit"))
                expected.insert({name, variable, value["unit"]});
            for (const json &subvalue : value.value("subvalues", json::array()))
                expected.insert({name, variable + "-" + subvalue.at(0).get<std::string>(), subvalue.at(1)});
        }
    }

    EventRecorder events;
    Recording<CSVData> samples;
    auto logger = start_logger(config, std::make_unique<RecordingSink>(samples));
    std::set<Column> missing = expected, unexpected;
    auto is_last = [&](const CSVData &sample) {
        Column column = {sample.name, sample.var_name, sample.var_unit};
        if (sample.raw_data.ends_with("(-1)")) // with so many calls at once, a few may time out on a slow machine
            return false;
        if (!expected.contains(column) || sample.raw_data.starts_with("ERROR"))
            unexpected.insert(column);
        missing.erase(column);
        return missing.empty();
    };
    samples.wait_for(is_last, 30s);
    logger->stop();
    EXPECT_THAT(missing, IsEmpty());
    EXPECT_THAT(unexpected, IsEmpty());
    EXPECT_THAT(events.messages(), IsEmpty());
}

} // namespace
