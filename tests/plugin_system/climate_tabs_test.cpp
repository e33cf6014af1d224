#include "tests/plugin_system/tab_cases.h"

namespace {

const TabCase CASES[] = {
    {"air_quality",
     {{"get_all_values", {87, 2, -525, 4567, 101325}}},
     {"IAQ Index: 87", "(Accuracy: Medium)", "Temperature: -5.25 °C", "Relative Humidity: 45.67 %RH",
      "Air Pressure: 1013.25 hPa (QFE)"}},
    {"co2", {{"get_co2_concentration", 412}}, {"CO2 Concentration: 412 ppm"}},
    {"co2_v2",
     {{"get_all_values", {412, 2100, 5000}}},
     {"CO2: 412 PPM", "Temperature: 21.0 °C", "Relative Humidity: 50.0 %RH"}},
    {"dust_detector", {{"get_dust_density", 38}}, {"Dust Density: 38 µg/m³"}},
    {"humidity", {{"get_humidity", 456}}, {"Relative Humidity: 45.6 %RH"}},
    {"humidity_v2",
     {{"get_humidity", 4567},
      {"get_temperature", 2100},
      {"get_heater_configuration", 0},
      {"get_moving_average_configuration", {10, 20}}},
     {"Relative Humidity: 45.67 %RH", "Temperature: 21.0 °C", "10", "20"},
     {},
     {{"spin_moving_average_length",
       5,
       {{"set_moving_average_configuration",
         {{"moving_average_length_humidity", 5}, {"moving_average_length_temperature", 20}}}}}}},
    {"industrial_ptc",
     {{"get_temperature", 2500}, {"is_sensor_connected", true}, {"get_wire_mode", 2}},
     {"Temperature: 25.0 °C", "Sensor is <font color=\"green\">connected</font>"}},
    {"moisture", {{"get_moisture_value", 2100}}, {"Moisture Value: 2100"}},
    {"particulate_matter",
     {{"get_pm_concentration", {5, 9, 11}},
      {"get_pm_count", {120, 40, 8, 2, 0, 0}},
      {"get_enable", true},
      {"get_sensor_info", {145, 1, 2, 3}}},
     {"PM1.0: 5 µg/m³", "PM2.5: 9 µg/m³", "PM10.0: 11 µg/m³", "120, 40, 8, 2, 0, 0", "145", "1", "2", "3"},
     {},
     {{"check_enable_sensor", false, {{"set_enable", false}}}}},
    {"ptc",
     {{"get_temperature", 2500}, {"is_sensor_connected", false}, {"get_wire_mode", 4}},
     {"Temperature: 25.0 °C", "Sensor is <font color=\"red\">not connected</font>", "4-Wire"},
     {{"set_wire_mode", 4}},
     {{"combo_noise_rejection_filter", "60 Hz", {{"set_noise_rejection_filter", 1}}}}},
    // An unknown wire mode selects nothing and isn't written back.
    {"ptc_v2",
     {{"get_temperature", -20000}, {"get_wire_mode", 9}, {"get_noise_rejection_filter", 1}},
     {"Temperature: -200.0 °C"},
     {{"set_noise_rejection_filter", 1}},
     {{"combo_wire_type", "3-Wire", {{"set_wire_mode", 3}}}}},
    {"temperature", {{"get_temperature", -1234}}, {"Temperature: -12.34 °C"}},
    {"temperature_ir",
     {{"get_ambient_temperature", 215}, {"get_object_temperature", -123}, {"get_emissivity", 32767}},
     {"Ambient: 21.5 °C", "Object: -12.3 °C", "32767"},
     {},
     {{"spin_emissivity", 100, {{"set_emissivity", 6553}}}}},
    {"temperature_ir_v2",
     {{"get_ambient_temperature", 215}, {"get_object_temperature", 3800}, {"get_emissivity", 65535}},
     {"Ambient: 21.5 °C", "Object: 380.0 °C"}},
    {"temperature_v2",
     {{"get_temperature", 2345}, {"get_heater_configuration", 1}},
     {"Temperature: 23.45 °C"},
     {{"set_heater_configuration", 1}},
     {{"check_enable_heater", false, {{"set_heater_configuration", 0}}}}},
    {"thermocouple",
     {{"get_temperature", 2500}, {"get_configuration", {16, 3, 1}}, {"get_error_state", {true, true}}},
     {"Temperature: 25.00 °C",
      "Current Errors: Over/Under Voltage and Open Circuit\n(defective thermocouple or nothing connected)", "16", "K",
      "60 Hz"},
     {},
     {{"combo_thermocouple_type",
       "Gain 32",
       {{"set_configuration", {{"averaging", 16}, {"thermocouple_type", 9}, {"filter", 1}}}}}}},
    {"thermocouple_v2",
     {{"get_temperature", 2500}, {"get_configuration", {2, 0, 0}}, {"get_error_state", {false, true}}},
     {"Temperature: 25.00 °C", "Current Errors: Open Circuit\n(defective thermocouple or nothing connected)"}},
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Climate, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST(Thermocouple, RetriesALostReadOfTheErrorState) {
    TabBench bench;
    SimulatedDevice &thermocouple = bench.simulator.plug("thermocouple_v2", "abc");
    thermocouple.set("get_error_state", {true, false});
    thermocouple.misbehave({.error_code = 3, .requests = 1}, "get_error_state");
    expect_shown(bench.open("abc"), {"Current Errors: Over/Under Voltage"});
}

TEST(Thermocouple, ShowsCurrentErrors) {
    TabBench bench;
    SimulatedDevice &thermocouple = bench.simulator.plug("thermocouple_v2", "abc");
    const PluginBase *tab = bench.open("abc");
    bench.next_request(thermocouple, "get_error_state"); // read only once; changes come from callbacks
    bench.finish_calls();
    thermocouple.set("get_error_state", {true, false});
    expect_shown(tab, {"Current Errors: Over/Under Voltage"});
    thermocouple.set("get_error_state", {false, false});
    expect_shown(tab, {"Current Errors: None"});
}
