#include "tests/plugin_system/tab_cases.h"

namespace {

const TabCase CASES[] = {
    {"current12",
     {{"get_current", -250}},
     {"Current: -250 mA", "Over Current: No"},
     {},
     {{"button_calibrate_zero", nullptr, {{"calibrate", nullptr}}}}},
    {"current25", {{"get_current", 12500}}, {"Current: 12.500 A"}},
    {"sound_intensity", {{"get_intensity", 4000}}, {"Intensity Value: 4000"}},
    {"voltage", {{"get_voltage", 12080}}, {"Voltage: 12.080 V"}},
    {"xmc1400_breakout", {{"get_count", 4294967295}}, {"Count: 4294967295"}},
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Electrical, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST(Current, ShowsAnOverCurrent) {
    TabBench bench;
    SimulatedDevice &current = bench.simulator.plug("current12", "abc");
    const PluginBase *tab = bench.open("abc");
    current.callback("CALLBACK_OVER_CURRENT");
    expect_shown(tab, {"Over Current: Yes"});
}
