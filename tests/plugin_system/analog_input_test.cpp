#include "plugin_system/plugins/industrial_dual_analog_in/calibration.h"
#include "tests/plugin_system/tab_cases.h"

using testing::ElementsAre;

namespace {

const TabCase CASES[] = {
    {"analog_in",
     {{"get_voltage", 12345}, {"get_range", 3}, {"get_averaging", 20}},
     {"Voltage: 12.345 V", "0 - 36.30 V", "20"},
     {{"set_range", 3}},
     {{"combo_range", "0 - 3.30 V", {{"set_range", 5}}}, {"spin_average_length", 0, {{"set_averaging", 0}}}}},
    // This firmware doesn't offer the device's range, so nothing is selected.
    {"analog_in", {{"get_range", 5}}, {"Range:", ""}, {}, {}, {2, 0, 1}},
    {"analog_in_v2",
     {{"get_moving_average", 7}},
     {"7"},
     {},
     {{"spin_moving_average_length", 1, {{"set_moving_average", 1}}}}},
    {"analog_in_v3",
     {{"get_voltage", 500}, {"get_oversampling", 9}},
     {"Voltage: 500 mV", "16384x (286.72ms)"},
     {{"set_oversampling", 9}},
     {{"combo_oversampling", "32x (0.56ms)", {{"set_oversampling", 0}}}}},

    {"industrial_dual_analog_in",
     {{"get_voltage", -1234}, {"get_sample_rate", 6}},
     {"Channel 0: -1.234 V", "Channel 1: -1.234 V", "2 Hz"},
     {{"set_sample_rate", 6}}},
    {"industrial_dual_analog_in_v2",
     {{"get_sample_rate", 6},
      {"get_channel_led_config", 0},
      {"get_channel_led_status_config", {{"min", -20'000}, {"max", 40'000}, {"config", 1}}}},
     {"2 Hz", "Off", "Intensity", "-20000 mV", "35000 mV"},
     {},
     {{"combo_led_config_1", "Show Channel Status", {{"set_channel_led_config", {{"channel", 1}, {"config", 3}}}}},
      // A maximum that the control can't show is preserved.
      {"spin_min_1",
       100,
       {{"set_channel_led_status_config", {{"channel", 1}, {"min", 100}, {"max", 40'000}, {"config", 1}}}}}}},

    {"industrial_dual_0_20ma",
     {{"get_current", 3'899'999}, {"get_sample_rate", 3}},
     {"Sensor 0: 3.900 mA", "Sensor 1 is <font color=\"red\">not connected (&lt; 3.9 mA)</font>", "4 Hz"},
     {{"set_sample_rate", 3}}},
    {"industrial_dual_0_20ma_v2",
     {{"get_current", 3'900'000},
      {"get_gain", 2},
      {"get_channel_led_config", 3},
      {"get_channel_led_status_config", {{"min", 4'000'001}, {"max", 20'000'000}, {"config", 0}}}},
     {"Channel 1: 3.900 mA", "Channel 0 is <font color=\"green\">connected (&gt;= 3.9 mA)</font>", "x4", "4.000 mA",
      "20.000 mA"},
     {{"set_gain", 2},
      {"set_channel_led_config", {{"channel", 0}, {"config", 3}}},
      {"set_channel_led_status_config", {{"channel", 0}, {"min", 4'000'001}, {"max", 20'000'000}, {"config", 0}}},
      {"set_channel_led_config", {{"channel", 1}, {"config", 3}}},
      {"set_channel_led_status_config", {{"channel", 1}, {"min", 4'000'001}, {"max", 20'000'000}, {"config", 0}}}},
     {{"spin_max_0",
       22.5,
       {{"set_channel_led_status_config", {{"channel", 0}, {"min", 4'000'001}, {"max", 22'500'000}, {"config", 0}}}}}}},
};

// Opens the calibration dialog of the tab.
TabDialog *open_calibration(PluginBase *tab) {
    tab->findChild<QPushButton *>("button_calibration")->click();
    return tab->findChild<TabDialog *>();
}

// Clicks a button as soon as it is enabled, which is when the calibration has been read.
void press(const TabDialog *dialog, const char *name) {
    auto *button = dialog->findChild<QPushButton *>(name);
    EXPECT_TRUE(TabBench::wait_for([&] { return button->isEnabled(); }));
    button->click();
}

json registers(const json &offset, const json &gain) {
    return {{"offset", offset}, {"gain", gain}};
}

} // namespace

INSTANTIATE_TEST_SUITE_P(AnalogInput, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST(AnalogIn, OldFirmwareHasFewerSettings) {
    const struct {
        std::array<uint8_t, 3> firmware;
        int ranges;
        bool has_averaging;
    } cases[] = {{{2, 0, 0}, 0, false}, {{2, 0, 1}, 5, false}, {{2, 0, 2}, 5, false}, {{2, 0, 3}, 6, true}};
    TabBench bench;
    for (const auto &c : cases) {
        const std::string uid = "ab" + std::to_string(1 + c.firmware[2]);
        bench.simulator.plug("analog_in", uid, {.firmware = c.firmware});
        const PluginBase *tab = bench.add(uid);
        const auto *range = tab->findChild<QComboBox *>("combo_range");
        EXPECT_EQ(range ? range->count() : 0, c.ranges);
        EXPECT_EQ(tab->findChild<QSpinBox *>("spin_average_length") != nullptr, c.has_averaging);
    }
}

TEST(AnalogInV3, IsCalibratedInThreeSteps) {
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("analog_in_v3", "abc");
    TabDialog *dialog = open_calibration(bench.open("abc"));
    const auto calibration = [&](const char *button) {
        press(dialog, button);
        return bench.next_request(device, "set_calibration");
    };
    EXPECT_EQ(calibration("button_remove_old_calibration"), json({{"offset", 0}, {"multiplier", 1}, {"divisor", 1}}));
    device.set("get_voltage", 12);
    EXPECT_EQ(calibration("button_calibrate_offset"), json({{"offset", -12}, {"multiplier", 1}, {"divisor", 1}}));
    device.set("get_voltage", 4985);
    make_change(dialog, {"spin_voltage", 5000});
    EXPECT_EQ(calibration("button_calibrate_gain"), json({{"offset", -12}, {"multiplier", 5000}, {"divisor", 4985}}));
}

TEST(AnalogInV3, RejectsInvalidCalibrations) {
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("analog_in_v3", "abc");
    TabDialog *dialog = open_calibration(bench.open("abc"));
    const auto refuses = [&](int voltage, int reference, const char *button) {
        device.set("get_voltage", voltage);
        make_change(dialog, {"spin_voltage", reference});
        press(dialog, button);
        EXPECT_EQ(bench.take_message(), "Calibration values are not in range.");
    };
    refuses(0, 5000, "button_calibrate_gain");
    refuses(5000, 0, "button_calibrate_gain");
    refuses(40'000, 5000, "button_calibrate_offset");
    EXPECT_TRUE(device.requests("set_calibration").empty());
}

TEST(IndustrialDualAnalogIn, OffsetsAreRoundedDown) {
    AdcValues values;
    values.add({15, -15});
    EXPECT_THAT(values.average(), ElementsAre(1, -2));
    EXPECT_THAT(values.offsets(), ElementsAre(-2, 1));
}

TEST(IndustrialDualAnalogIn, RejectsGainsThatTheConverterCannotStore) {
    const auto gains = [](const Pair &readings, const Pair &millivolts) {
        AdcValues values;
        for (int i = 0; i < 12; ++i) // only the latest 10 count
            values.add(i < 2 ? Pair{1, 1} : readings);
        return values.gains(millivolts, 244.0 / 44983);
    };
    EXPECT_EQ(gains({184'360, 184'360}, {0, 2000}), (Pair{-8'388'608, 8'388'294}));
    EXPECT_FALSE(gains({0, 184'360}, {1000, 1000}));
    EXPECT_FALSE(gains({0, 184'360}, {0, 1000}));
    EXPECT_FALSE(gains({100, 184'360}, {1000, 1000})) << "a gain of more than 32 bits";
}

TEST(IndustrialDualAnalogIn, CalibratingOffsetsKeepsGainsAndViceVersa) {
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("industrial_dual_analog_in", "abc", {.firmware = {2, 0, 0}});
    device.set("get_calibration", registers({5, 6}, {7, 8}));
    device.set("get_adc_values", {100'000, -200'000});
    TabDialog *dialog = open_calibration(bench.open("abc"));
    expect_shown(dialog, {"100000", "-200000", "5", "6", "7", "8"});

    press(dialog, "button_calibrate_offset");
    EXPECT_EQ(bench.next_request(device, "set_calibration"), registers({-100'000, 200'000}, {7, 8}));
    expect_shown(dialog, {"200000"});

    // 100000 counts are 632 mV for this firmware, and 542 mV since 2.0.1.
    make_change(dialog, {"spin_voltage_0", 1000});
    press(dialog, "button_calibrate_gain");
    EXPECT_EQ(bench.next_request(device, "set_calibration"), registers({-100'000, 200'000}, {4'877'769, -8'388'608}));
}

TEST(IndustrialDualAnalogIn, NoGainIsCalibratedWithoutReadings) {
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("industrial_dual_analog_in_v2", "abc");
    device.set("get_adc_values", {100'000, 0});
    TabDialog *dialog = open_calibration(bench.open("abc"));
    press(dialog, "button_calibrate_gain");
    EXPECT_EQ(bench.take_message(), "Calibration values are not in range.");
    EXPECT_TRUE(device.requests("set_calibration").empty());
}

TEST(ChannelLeds, LimitsCanBeSetWhileTheLedShowsTheState) {
    TabBench bench;
    bench.simulator.plug("industrial_dual_analog_in_v2", "abc").set("get_channel_led_config", 2);
    PluginBase *tab = bench.open("abc");
    expect_shown(tab, {"Show Heartbeat"});
    const auto *limit = tab->findChild<QSpinBox *>("spin_min_0"), *other = tab->findChild<QSpinBox *>("spin_min_1");
    EXPECT_FALSE(limit->isEnabled());
    make_change(tab, {"combo_led_config_0", "Show Channel Status"});
    EXPECT_TRUE(limit->isEnabled());
    EXPECT_FALSE(other->isEnabled());
}
