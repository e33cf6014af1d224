#include "tests/plugin_system/tab_cases.h"

namespace {

const TabCase CASES[] = {
    {"ambient_light", {{"get_illuminance", 4500}}, {"Illuminance: 450.0 lx (Lux)"}},
    {"ambient_light_v2",
     {{"get_illuminance", 800001}, {"get_configuration", {3, 5}}},
     {"Illuminance: 8000.01 lx (Lux)", "Illuminance is out-of-range", "0 - 8000 lx", "300 ms"},
     {{"set_configuration", {{"illuminance_range", 3}, {"integration_time", 0}}},
      {"set_configuration", {{"illuminance_range", 3}, {"integration_time", 5}}}},
     {{"combo_illuminance_range",
       "Unlimited",
       {{"set_configuration", {{"illuminance_range", 6}, {"integration_time", 5}}}}}}},
    // Old firmware doesn't know the unlimited range. A value without an item in the list is written back unchanged.
    {"ambient_light_v2",
     {{"get_illuminance", 0}, {"get_configuration", {6, 1}}},
     {"Illuminance: 0.00 lx (Lux)"},
     {{"set_configuration", {{"illuminance_range", 6}, {"integration_time", 1}}}},
     {},
     {2, 0, 1}},
    {"ambient_light_v3",
     {{"get_illuminance", 0}, {"get_configuration", {6, 0}}},
     {"Illuminance: 0.00 lx (Lux)", "Illuminance is invalid"},
     {},
     {{"combo_integration_time",
       "400 ms",
       {{"set_configuration", {{"illuminance_range", 6}, {"integration_time", 7}}}}}}},
    {"line", {{"get_reflectivity", 4095}}, {"Reflectivity: 4095"}},
    {"uv_light", {{"get_uv_light", 625}}, {"UV Light: 62.5 mW/m²", " UV Index: 2.5 "}},
    // A saturated sensor measures -1.
    {"uv_light_v2",
     {{"get_uva", 12345}, {"get_uvb", -1}, {"get_uvi", 105}, {"get_configuration", 3}},
     {"UVA: 1234.5 mW/m²", "UVB", " UVI: 10.5 "},
     {{"set_configuration", 3}},
     {{"combo_integration_time", "800 ms", {{"set_configuration", 4}}}}},
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Light, TabCases, testing::ValuesIn(CASES), tab_case_name);
