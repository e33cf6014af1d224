#include "tab_cases.h"

namespace {

const TabCase CASES[] = {
    // Reading the normal mode back must not switch off the voltage.
    {"analog_out",
     {{"get_voltage", 3300}},
     {"Normal", "3300"},
     {},
     {{"combo_mode", "100 kOhm Resistor to GND", {{"set_mode", 2}}, {"0"}},
      {"spin_output_voltage_mv", 2500, {{"set_voltage", 2500}}, {"Normal", "2500"}},
      {"spin_output_voltage_mv", 2500},
      {"combo_mode", "500 kOhm Resistor to GND", {{"set_mode", 3}}, {"0"}},
      {"combo_mode", "Normal", {{"set_mode", 0}}, {"0"}}}},
    {"analog_out_v2",
     {{"get_output_voltage", 11999}, {"get_input_voltage", 12346}},
     {"Input Voltage: 12.35 V", "11999"},
     {},
     {{"spin_output_voltage_mv", 4000, {{"set_output_voltage", 4000}}}}},
    {"analog_out_v3",
     {{"get_output_voltage", 7500}, {"get_input_voltage", 5123}},
     {"5.120 V", "7.500 V"},
     {},
     {{"spin_output_voltage", 1.234, {{"set_output_voltage", 1234}}}}},
};

} // namespace

INSTANTIATE_TEST_SUITE_P(AnalogOutput, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST(AnalogOut, AResistorModeIsWrittenBackAndShowsNoVoltage) {
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("analog_out", "abc");
    device.set("get_voltage", 3300);
    device.set("get_mode", 1);
    const PluginBase *tab = bench.open("abc");
    expect_shown(tab, {"1 kOhm Resistor to GND", "0"});
    EXPECT_THAT(bench.take_written(device), testing::ElementsAre(TabBench::Call("set_mode", 1)));
}

TEST(AnalogOut, ShowsTheLatestOfTwoQuickChanges) {
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("analog_out", "abc");
    PluginBase *tab = bench.open("abc");
    bench.finish_calls();
    make_change(tab, {"spin_output_voltage_mv", 2500});
    make_change(tab, {"combo_mode", "1 kOhm Resistor to GND"});
    bench.finish_calls();
    expect_shown(tab, {"1 kOhm Resistor to GND", "0"});
    EXPECT_EQ(device.get("get_mode"), 1);
}
