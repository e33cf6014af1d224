#include "tests/plugin_system/tab_cases.h"
#include "widgets/slider_spin.h"

namespace {

const TabCase CASES[] = {
    // The normal mode isn't written back, since that would switch off the voltage.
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

    {"industrial_analog_out",
     {{"get_voltage", 8000}, {"get_current", 16'800}, {"is_enabled", true}},
     {"8000"},
     {{"set_voltage", 8000}, {"set_current", 16'800}},
     {{"check_enable_output", false, {{"disable", nullptr}}},
      {"check_enable_output", true, {{"enable", nullptr}}},
      {"slider_output_voltage_mv", 2500, {{"set_voltage", 2500}}},
      // Shows the current that corresponds to the voltage, and writes it.
      {"button_current", nullptr, {{"set_current", 8000}}, {"8000"}},
      {"spin_output_current_µa", 12'000, {{"set_current", 12'000}}},
      {"button_voltage", nullptr, {{"set_voltage", 5000}}, {"5000"}}}},
    {"industrial_analog_out_v2",
     {{"get_voltage", 500},
      {"get_current", 2000},
      {"get_configuration", {{"voltage_range", 0}, {"current_range", 1}}},
      {"get_out_led_config", 1}},
     {"500 mV", "0 - 5 V", "On"},
     {{"set_voltage", 500},
      {"set_current", 2000},
      {"set_configuration", {{"voltage_range", 0}, {"current_range", 1}}},
      {"set_out_led_config", 1}},
     {{"check_enable_output", true, {{"set_enabled", true}}},
      // Also writes the limits, which have been clamped to the voltage range.
      {"combo_led_config",
       "Show Out Status",
       {{"set_out_led_config", 3}, {"set_out_led_status_config", {{"min", 0}, {"max", 5000}, {"config", 1}}}}},
      {"spin_max", 1000, {{"set_out_led_status_config", {{"min", 0}, {"max", 1000}, {"config", 1}}}}}}},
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

// A reopened tab writes back the values that it has read. A stale answer about the linked value (the mode or the
// current) must not undo the voltage that the user has just entered.
TEST(AnalogOutputs, KeepAVoltageThatIsEnteredDuringTheFirstRead) {
    const struct {
        std::string kind, linked;
        int present;
    } cases[] = {{"analog_out", "get_mode", 2},
                 {"industrial_analog_out", "get_current", 12'000},
                 {"industrial_analog_out_v2", "get_current", 12'000}};
    for (const auto &[kind, linked, present] : cases) {
        SCOPED_TRACE(kind);
        TabBench bench;
        SimulatedDevice &device = bench.simulator.plug(kind, "abc");
        PluginBase *tab = bench.open("abc");
        for (int round = 0; round < 2; ++round)
            bench.finish_calls();
        tab->stop_plugin();
        device.store(linked, present);
        device.misbehave({.delay = 100ms}, linked);
        const size_t asked = device.requests(linked).size();
        tab->start_plugin();
        ASSERT_TRUE(bench.wait_for([&] { return device.requests(linked).size() > asked; }));
        make_change(tab, {kind == "industrial_analog_out_v2" ? "spin_output_voltage" : "spin_output_voltage_mv", 2500});
        for (int round = 0; round < 2; ++round)
            bench.finish_calls();
        EXPECT_EQ(device.get("get_voltage"), 2500);
    }
}

// Waits until the tab has read its values. With a co-processor, that begins when the module reports that it is ready.
static void finish_start(TabBench &bench, SimulatedDevice &device) {
    EXPECT_TRUE(bench.next_request(device, "get_configuration"));
    bench.finish_calls();
}

TEST(IndustrialAnalogOut, ANarrowerRangeLimitsTheOutput) {
    for (const std::string kind : {"industrial_analog_out", "industrial_analog_out_v2"}) {
        SCOPED_TRACE(kind);
        TabBench bench;
        SimulatedDevice &device = bench.simulator.plug(kind, "abc");
        device.set("get_voltage", 8000);
        PluginBase *tab = bench.open("abc");
        finish_start(bench, device);
        const auto expect_written = [&](const std::vector<TabBench::Call> &calls) {
            for (int round = 0; round < 2; ++round) // also for calls that follow from results
                bench.finish_calls();
            EXPECT_THAT(bench.take_written(device), testing::ElementsAreArray(calls));
        };
        expect_written({{"set_voltage", 8000}});

        make_change(tab, {"combo_voltage_range", "0 - 5 V"});
        expect_written({{"set_configuration", {{"voltage_range", 0}, {"current_range", 0}}}, {"set_voltage", 5000}});
        EXPECT_EQ(tab->findChild<SliderSpin *>()->value(), 5000);
    }
}

// Another program has selected a range with lower values. The device must keep its output.
TEST(IndustrialAnalogOut, OpeningTheTabDoesNotMoveTheOutput) {
    for (const std::string kind : {"industrial_analog_out", "industrial_analog_out_v2"}) {
        SCOPED_TRACE(kind);
        TabBench bench;
        SimulatedDevice &device = bench.simulator.plug(kind, "abc");
        PluginBase *tab = bench.open("abc");
        finish_start(bench, device);
        tab->stop_plugin();
        device.set("get_configuration", {{"voltage_range", 0}, {"current_range", 1}});
        device.set("get_current", 2000);
        device.set("get_voltage", 500);
        tab->start_plugin();
        finish_start(bench, device);
        make_change(tab, {"button_current"});
        expect_shown(tab, {"0 - 20 mA"});
        bench.finish_calls();
        EXPECT_EQ(device.get("get_current"), 2000);
        EXPECT_EQ(device.get("get_voltage"), 500);
        for (const Request &request : device.requests("set_current"))
            EXPECT_EQ(request.values, 2000);
    }
}

TEST(IndustrialAnalogOut, AHalfTypedVoltageStaysInItsField) {
    for (const std::string kind : {"industrial_analog_out", "industrial_analog_out_v2"}) {
        SCOPED_TRACE(kind);
        TabBench bench;
        SimulatedDevice &device = bench.simulator.plug(kind, "abc");
        PluginBase *tab = bench.open("abc");
        finish_start(bench, device);
        auto *voltage = tab->findChild<SliderSpin *>()->spin();
        device.misbehave({.delay = 50ms}, "get_voltage");
        make_change(tab, {"button_voltage"}); // reads the voltage again
        voltage->selectAll();
        QTest::keyClicks(voltage, "2");
        bench.finish_calls();
        EXPECT_TRUE(device.requests("set_voltage").empty());
        QTest::keyClicks(voltage, "000\r");
        EXPECT_EQ(bench.next_request(device, "set_voltage"), 2000);
    }
}

// Until a reopened tab has read the range, all values are allowed.
TEST(IndustrialAnalogOut, AHalfTypedCurrentStaysWhenItsRangeIsRead) {
    for (const std::string kind : {"industrial_analog_out", "industrial_analog_out_v2"}) {
        SCOPED_TRACE(kind);
        TabBench bench;
        SimulatedDevice &device = bench.simulator.plug(kind, "abc");
        device.set("get_configuration", {{"voltage_range", 1}, {"current_range", 0}});
        device.set("get_current", 12'000);
        PluginBase *tab = bench.open("abc");
        finish_start(bench, device);
        make_change(tab, {"button_current"});
        ASSERT_EQ(bench.next_request(device, "set_current"), 12'000); // written back
        device.misbehave({.delay = 100ms}, "get_configuration");
        auto *current = tab->findChildren<SliderSpin *>().at(1)->spin();
        // The second number is below the range, so Enter sends the current that was set before.
        for (const char *rest : {"5000\r", "\r"}) {
            tab->stop_plugin();
            tab->start_plugin();
            ASSERT_TRUE(bench.wait_for([&] { return current->minimum() == 0; }));
            current->selectAll();
            QTest::keyClicks(current, "1");
            ASSERT_TRUE(bench.wait_for([&] { return current->minimum() == 4000; }));
            QTest::keyClicks(current, rest);
            EXPECT_EQ(bench.next_request(device, "set_current"), 15'000);
        }
    }
}

TEST(IndustrialAnalogOut, TheLedHasTheLimitsOfTheOutput) {
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("industrial_analog_out_v2", "abc");
    PluginBase *tab = bench.open("abc");
    finish_start(bench, device);
    const auto *limit = tab->findChild<QSpinBox *>("spin_max");
    EXPECT_FALSE(limit->isEnabled()) << "while the output is off";
    make_change(tab, {"check_enable_output", true});
    EXPECT_TRUE(limit->isEnabled());

    device.set("get_out_led_status_config", {{"min", 5000}, {"max", 20'000}, {"config", 0}});
    make_change(tab, {"button_current"});
    expect_shown(tab, {"5000 µA", "20000 µA"});
    EXPECT_EQ(limit->minimum(), 4000);
    EXPECT_TRUE(device.requests("set_out_led_status_config").empty());

    device.set("get_out_led_status_config", {{"min", 0}, {"max", 20'000}, {"config", 0}});
    make_change(tab, {"button_current"});
    EXPECT_TRUE(bench.wait_for([&] { return tab->findChild<QSpinBox *>("spin_min")->value() == 4000; }));
    make_change(tab, {"spin_max", 15'000});
    bench.finish_calls();
    EXPECT_EQ(device.get("get_out_led_status_config"), json({{"min", 4000}, {"max", 15'000}, {"config", 0}}))
        << "what is shown";
}
