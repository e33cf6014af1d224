#include "tests/plugin_system/tab_cases.h"

namespace {

const TabCase CASES[] = {
    {"accelerometer",
     {{"get_acceleration", {{"x", 707}, {"y", 0}, {"z", 707}}},
      {"get_temperature", 23},
      {"get_configuration", {{"data_rate", 6}, {"full_scale", 2}, {"filter_bandwidth", 3}}},
      {"is_led_on", true}},
     {"X: 0.707 g", "Y: 0.000 g", "Z: 0.707 g", "Pitch: 45°", "Roll: 0°", "Temperature: 23°C"},
     // Each control that changes when it is filled writes all values as they are then.
     {{"led_on", nullptr},
      {"set_configuration", {{"data_rate", 0}, {"full_scale", 2}, {"filter_bandwidth", 0}}},
      {"set_configuration", {{"data_rate", 0}, {"full_scale", 2}, {"filter_bandwidth", 3}}},
      {"set_configuration", {{"data_rate", 6}, {"full_scale", 2}, {"filter_bandwidth", 3}}}},
     {{"combo_data_rate",
       "Off",
       {{"set_configuration", {{"data_rate", 0}, {"full_scale", 2}, {"filter_bandwidth", 3}}}}},
      {"check_enable_led", false, {{"led_off", nullptr}}}}},
    {"accelerometer_v2",
     {{"get_acceleration", {{"x", 0}, {"y", 10000}, {"z", 0}}},
      {"get_configuration", {{"data_rate", 7}, {"full_scale", 2}}}},
     {"X: 0.0000 g", "Y: 1.0000 g", "Z: 0.0000 g", "Pitch: 0°"},
     {{"set_configuration", {{"data_rate", 0}, {"full_scale", 2}}},
      {"set_configuration", {{"data_rate", 7}, {"full_scale", 2}}}},
     {{"combo_full_scale", "4 g", {{"set_configuration", {{"data_rate", 7}, {"full_scale", 1}}}}}}},
    {"distance_us",
     {{"get_distance_value", 1234}, {"get_moving_average", 0}},
     {"Distance Value: 1234", "0"},
     {},
     {{"spin_moving_average_length", 50, {{"set_moving_average", 50}}}}},
    {"distance_us_v2",
     {{"get_distance", 1234}, {"get_update_rate", 1}},
     {"Distance: 123.4 cm", "10 Hz"},
     {{"set_update_rate", 1}},
     {{"combo_update_rate", " 2 Hz", {{"set_update_rate", 0}}}}},
    {"hall_effect",
     {{"get_value", true}, {"get_edge_count_config", {1, 50}}, {"get_edge_count", 42}},
     {"Value: 1", "Count: 42", "Falling", "50"},
     {},
     {{"button_reset_count", nullptr, {}, {"Count: 0"}},
      {"combo_edge_type", "Both", {{"set_edge_count_config", {{"edge_type", 2}, {"debounce", 50}}}}},
      {"spin_debounce_period_ms", 7, {{"set_edge_count_config", {{"edge_type", 2}, {"debounce", 7}}}}}}},
    {"hall_effect_v2",
     {{"get_magnetic_flux_density", -250},
      {"get_counter_config", {{"high_threshold", 3000}, {"low_threshold", -3000}, {"debounce", 200}}},
      {"get_counter", 42}},
     {"Magnetic Flux Density: -250 µT", "42", "3000 µT", "-3000 µT", "200 µs"},
     {},
     {{"button_reset_counter", nullptr, {}, {"0"}},
      {"spin_high_threshold",
       500,
       {{"set_counter_config", {{"high_threshold", 500}, {"low_threshold", -3000}, {"debounce", 200}}}}}}},
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Motion, TabCases, testing::ValuesIn(CASES), tab_case_name);
