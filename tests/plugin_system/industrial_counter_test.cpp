#include "tests/plugin_system/tab_cases.h"

namespace {

const json CONFIGURATION = {
    {"count_edge", 1}, {"count_direction", 0}, {"duty_cycle_prescaler", 3}, {"frequency_integration_time", 4}};

json changed_configuration(int channel, const std::string &field, int value) {
    json configuration = CONFIGURATION;
    configuration["channel"] = channel;
    configuration[field] = value;
    return configuration;
}

const TabCase CASES[] = {
    {"industrial_counter",
     {{"get_counter_configuration", CONFIGURATION},
      {"get_counter_active", true},
      {"get_channel_led_config", 0},
      {"get_all_counter", {-9'000'000'000'000'000'000, 0, 1, 2}},
      {"get_all_signal_data",
       {{"duty_cycle", {5, 10'000, 0, 0}},
        {"period", {900, 950, 900'000'000, 900'000'001}},
        {"frequency", {900'000, 1'000'000, 4'294'967'295, 0}},
        {"value", {true, false, false, false}}}}},
     {"-9000000000000000000", "0.05 %", "100.00 %", "900 ns", "0.950 us", "900.000 ms", "0.900 s", "900.000 Hz",
      "1.000 kHz", "4.295 MHz", "0.000 Hz", "High", "Low", "Falling", "2048ms"},
     {},
     {{"combo_duty_cycle_prescaler_2",
       "256",
       {{"set_counter_configuration", changed_configuration(2, "duty_cycle_prescaler", 8)}}},
      {"combo_count_direction_3",
       "Ext Down (Ch 1)",
       {{"set_counter_configuration", changed_configuration(3, "count_direction", 3)}}},
      {"check_enable_counter_1", false, {{"set_counter_active", {{"channel", 1}, {"active", false}}}}},
      {"combo_channel_status_led_0", "Heartbeat", {{"set_channel_led_config", {{"channel", 0}, {"config", 2}}}}}}},
};

} // namespace

INSTANTIATE_TEST_SUITE_P(IndustrialCounter, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST(IndustrialCounter, AValueThatIsNotOfferedIsWrittenBackUnchanged) {
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("industrial_counter", "abc");
    device.set("get_counter_configuration", {{"duty_cycle_prescaler", 255}});
    PluginBase *tab = bench.open("abc");
    EXPECT_TRUE(bench.next_request(device, "get_counter_active"));
    bench.finish_calls();
    EXPECT_EQ(tab->findChild<QComboBox *>("combo_duty_cycle_prescaler_0")->currentIndex(), -1);
    make_change(tab, {"combo_count_edge_0", "Both"});
    EXPECT_EQ(bench.next_request(device, "set_counter_configuration").value()["duty_cycle_prescaler"], 255);
}

TEST(IndustrialCounter, SimulatedChannelsCountWhileTheyAreActive) {
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("industrial_counter", "abc");
    PluginBase *tab = bench.open("abc");
    EXPECT_TRUE(bench.next_request(device, "get_counter_active"));
    bench.finish_calls();
    make_change(tab, {"check_enable_counter_3", true});
    EXPECT_TRUE(TabBench::wait_for([&] { return device.get("get_all_counter")[3] > 10'000; }));
    EXPECT_EQ(device.get("get_all_counter")[2], 0);
}
