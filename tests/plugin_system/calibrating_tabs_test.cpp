#include "plugin_system/parts/tab_dialog.h"
#include "plugin_system/plugins/compass/calibration.h"
#include "tests/plugin_system/tab_cases.h"
#include "widgets/controls.h"

using testing::AllOf;
using testing::ElementsAre;
using testing::Ge;
using testing::IsEmpty;
using testing::Le;
using Call = TabBench::Call;

namespace {

const TabCase CASES[] = {
    {"load_cell",
     {{"get_weight", -1500}, {"is_led_on", true}, {"get_configuration", {0, 2}}, {"get_moving_average", 12}},
     {"Weight: -1.500 kg", "10 Hz", "12"},
     {},
     // The tab preserves the gain, which it doesn't show.
     {{"combo_rate", "80 Hz", {{"set_configuration", {{"rate", 1}, {"gain", 2}}}}},
      {"spin_moving_average_length", 40, {{"set_moving_average", 40}}},
      {"button_tare", nullptr, {{"tare", nullptr}}},
      {"check_enable_led", false, {{"led_off", nullptr}}}}},
    {"load_cell_v2",
     {{"get_weight", 999}, {"get_info_led_config", 2}, {"get_configuration", {1, 1}}, {"get_moving_average", 100}},
     {"Weight: 999 g", "80 Hz", "64x", "Heartbeat", "40"},
     {},
     {{"combo_gain", "32x", {{"set_configuration", {{"rate", 1}, {"gain", 2}}}}},
      {"combo_info_led", "On", {{"set_info_led_config", 1}}}}},
    {"voltage_current",
     {{"get_voltage", 12080},
      {"get_current", -250},
      {"get_power", 500},
      {"get_configuration", {3, 4, 7}},
      {"get_calibration", {1000, 1023}}},
     {"Voltage: 12.080 V", "Current: -250 mA", "Power: 500 mW", "64", "1.1ms", "8.244ms", "1000", "1023"},
     {},
     {{"combo_averaging_length", "1"},
      {"button_save_configuration",
       nullptr,
       {{"set_configuration", {{"averaging", 0}, {"voltage_conversion_time", 4}, {"current_conversion_time", 7}}}}},
      {"spin_gain_divisor", 1020},
      {"button_save_calibration",
       nullptr,
       {{"set_calibration", {{"gain_multiplier", 1000}, {"gain_divisor", 1020}}}}}}},
    {"voltage_current_v2",
     {{"get_power", -2000}, {"get_configuration", {7, 0, 0}}},
     {"Power: -2.000 W", "1024"},
     {},
     {{"combo_current_conversion_time", "204µs"},
      {"button_save_configuration",
       nullptr,
       {{"set_configuration", {{"averaging", 7}, {"voltage_conversion_time", 0}, {"current_conversion_time", 1}}}}}}},
    // Every write switches the background calibration on.
    {"compass",
     {{"get_magnetic_flux_density", {10000, -70, 250}}, {"get_configuration", {1, false}}},
     {"X: 100 µT", "Y: -1 µT", "Z: 2 µT", "Heading: 360°", "Inclination: 1°", "200 Hz"},
     {{"set_configuration", {{"data_rate", 1}, {"background_calibration", true}}}},
     {{"combo_data_rate", "400 Hz", {{"set_configuration", {{"data_rate", 2}, {"background_calibration", true}}}}}}},
    {"barometer",
     {{"get_air_pressure", 1009400},
      {"get_altitude", 12345},
      {"get_chip_temperature", 2205},
      {"get_reference_air_pressure", 1013250},
      {"get_averaging", {20, 5, 7}}},
     {"Air Pressure: 1009.400 hPa (QFE)", "Altitude: 123.45 m (405.02 ft)", "Chip Temperature: 22.05 °C", "1013.250",
      "20", "5", "7"},
     {},
     {{"spin_reference_air_pressure_hpa", 1024.003, {{"set_reference_air_pressure", 1024003}}},
      {"button_use_current", nullptr, {{"set_reference_air_pressure", 0}}, {"1009.400"}},
      {"spin_temperate_average_length",
       0,
       {{"set_averaging", {{"moving_average_pressure", 20}, {"average_pressure", 5}, {"average_temperature", 0}}}}}}},
    {"barometer_v2",
     {{"get_air_pressure", 1009400},
      {"get_altitude", 12345},
      {"get_temperature", 2205},
      {"get_moving_average_configuration", {50, 60}},
      {"get_sensor_configuration", {4, 1}}},
     {"Air Pressure: 1009.400 hPa (QFE)", "Altitude: 12.345 m (40.502 ft)", "22.05 °C", "50", "60", "50 Hz", "1/9th"},
     // Each selector that changes when it is filled writes both values as they are then.
     {{"set_sensor_configuration", {{"data_rate", 4}, {"air_pressure_low_pass_filter", 0}}},
      {"set_sensor_configuration", {{"data_rate", 4}, {"air_pressure_low_pass_filter", 1}}}},
     {{"combo_air_pressure_low_pass_filter",
       "1/20th",
       {{"set_sensor_configuration", {{"data_rate", 4}, {"air_pressure_low_pass_filter", 2}}}}},
      {"spin_temperature_moving_average_length",
       1,
       {{"set_moving_average_configuration",
         {{"moving_average_length_air_pressure", 50}, {"moving_average_length_temperature", 1}}}}}}},
};

// A device with its tab and its calibration dialog.
struct Calibration {
    explicit Calibration(const std::string &kind, const QString &button = "button_calibration")
        : device(bench.simulator.plug(kind, "abc")), tab(bench.open("abc")), opener(find<QPushButton>(tab, button)) {}

    template <class W> static W &find(QWidget *window, const QString &name) {
        if (auto *widget = window->findChild<W *>(name))
            return *widget;
        throw std::runtime_error("There is no " + name.toStdString());
    }

    void open() {
        opener.click();
        dialog = nullptr;
        for (auto *candidate : tab->findChildren<TabDialog *>()) {
            if (candidate->isVisible())
                dialog = candidate;
        }
        ASSERT_TRUE(dialog);
        bench.finish_calls();
        bench.take_written(device);
    }

    QPushButton &button(const QString &text) { return find<QPushButton>(dialog, control_name(&opener, text)); }
    template <class Spin> void enter(const QString &spin, double value) { find<Spin>(dialog, spin).setValue(value); }

    // Clicks the button and returns the calls that this has caused.
    std::vector<Call> press(const QString &text) {
        EXPECT_TRUE(button(text).isEnabled()) << text.toStdString();
        button(text).click();
        bench.finish_calls();
        return bench.take_written(device);
    }

    // Returns a value as other programs read it.
    double measure(const std::string &getter) { return device.get(getter); }

    TabBench bench;
    SimulatedDevice &device;
    PluginBase *tab;
    QPushButton &opener;
    QPointer<TabDialog> dialog;
};

auto is_near(double value, double tolerance) {
    return AllOf(Ge(value - tolerance), Le(value + tolerance));
}

} // namespace

INSTANTIATE_TEST_SUITE_P(Calibrating, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST(Barometer, OldFirmwareHasNoAveraging) {
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("barometer", "abc", {.firmware = {2, 0, 1}});
    const PluginBase *tab = bench.open("abc");
    bench.finish_calls();
    EXPECT_FALSE(tab->findChild<QSpinBox *>("spin_temperate_average_length"));
    EXPECT_TRUE(device.requests("get_averaging").empty());
}

TEST(LoadCellCalibration, TakesTheEmptyScaleAndThenAKnownWeight) {
    for (const auto &[kind, memory] : {std::pair{"load_cell", "EEPROM"}, {"load_cell_v2", "flash"}}) {
        SCOPED_TRACE(kind);
        Calibration calibration(kind);
        calibration.open();
        EXPECT_FALSE(calibration.opener.isEnabled());
        EXPECT_FALSE(calibration.button("Calibrate Weight").isEnabled());
        EXPECT_THAT(calibration.press("Calibrate Zero"), ElementsAre(Call{"calibrate", 0}));
        calibration.enter<QSpinBox>("spin_current_weight", 2000);
        EXPECT_THAT(calibration.press("Calibrate Weight"), ElementsAre(Call{"calibrate", 2000}));
        expect_shown(calibration.dialog, {QString("The new calibration is now saved in the %1.").arg(memory)});
        EXPECT_THAT(calibration.measure("get_weight"), is_near(2000, 5));

        calibration.press("Calibrate Zero");
        expect_shown(calibration.dialog, {"Calibration in progress..."});

        calibration.button("Close").click();
        EXPECT_TRUE(calibration.opener.isEnabled());
        EXPECT_EQ(calibration.opener.window()->focusWidget(), &calibration.opener) << "not a button that does more";
        TabBench::wait_for([&] { return !calibration.dialog; });
        calibration.open();
        EXPECT_FALSE(calibration.button("Calibrate Weight").isEnabled())
            << "a new calibration begins at its first step";
        auto &average = Calibration::find<QSpinBox>(calibration.tab, "spin_moving_average_length");
        average.setFocus(); // the user goes on in the tab
        calibration.button("Close").click();
        EXPECT_EQ(average.window()->focusWidget(), &average);
    }
}

TEST(LoadCellCalibration, AFailedStepIsReportedAndCanBeRepeated) {
    Calibration calibration("load_cell_v2");
    calibration.open();
    calibration.device.misbehave({.error_code = 3}, "calibrate");
    calibration.press("Calibrate Zero");
    EXPECT_TRUE(calibration.bench.take_message().startsWith("The module did not confirm this step"));
    EXPECT_FALSE(calibration.button("Calibrate Weight").isEnabled());
    calibration.device.misbehave({}, "calibrate");
    calibration.press("Calibrate Zero");
    EXPECT_TRUE(calibration.button("Calibrate Weight").isEnabled());
}

TEST(LoadCellCalibration, NoButtonHasTheFocusDuringAStep) {
    Calibration calibration("load_cell_v2");
    calibration.open();
    QPushButton &zero = calibration.button("Calibrate Zero");
    zero.setFocus();
    QTest::keyClick(&zero, Qt::Key_Space);
    EXPECT_EQ(calibration.dialog->focusWidget(), calibration.dialog);
    QTest::keyClick(calibration.dialog, Qt::Key_Space);
    calibration.bench.finish_calls();
    EXPECT_TRUE(calibration.dialog->isVisible());
    EXPECT_EQ(calibration.dialog->focusWidget(), &zero);
}

TEST(CompassCalibration, KeepsItsHeightWhenTheWindowIsBrieflyNarrow) {
    Calibration calibration("compass", "button_calibrate");
    calibration.open();
    const QSize usual = calibration.dialog->size();
    calibration.dialog->setMinimumSize(0, 0);
    calibration.dialog->resize(100, 30);
    EXPECT_LT(calibration.dialog->minimumHeight(), 1.5 * usual.height());
}

TEST(VoltageCurrentCalibration, CorrectsFirstTheVoltageAndThenTheCurrent) {
    Calibration calibration("voltage_current_v2");
    calibration.device.set("get_calibration", {900, 1000, 800, 1000});
    calibration.open();
    EXPECT_THAT(
        calibration.press("Remove Old Calibration"),
        ElementsAre(Call{
            "set_calibration",
            {{"voltage_multiplier", 1}, {"voltage_divisor", 1}, {"current_multiplier", 1}, {"current_divisor", 1}}}));
    calibration.enter<QSpinBox>("spin_voltage", 12000);
    calibration.press("Calibrate Voltage");
    EXPECT_THAT(calibration.measure("get_voltage"), is_near(12000, 50));
    EXPECT_EQ(calibration.find<QSpinBox>(calibration.dialog, "spin_voltage").value(), 12000);
    EXPECT_EQ(calibration.find<QSpinBox>(calibration.dialog, "spin_current").value(), 1);

    calibration.device.set("get_current", 2500);
    calibration.enter<QSpinBox>("spin_current", 2400);
    calibration.press("Calibrate Current");
    const json stored = calibration.device.get("get_calibration");
    EXPECT_EQ(stored["voltage_multiplier"], 12000) << "the voltage stays calibrated";
    EXPECT_EQ(stored["current_multiplier"], 2400);
    EXPECT_EQ(stored["current_divisor"], 2500);
}

TEST(VoltageCurrentCalibration, RejectsValuesThatTheModuleCannotStore) {
    Calibration calibration("voltage_current_v2");
    calibration.open();
    for (const int measured : {0, -5, 65536}) {
        calibration.device.set("get_current", measured);
        EXPECT_THAT(calibration.press("Calibrate Current"), IsEmpty()) << measured;
        EXPECT_TRUE(calibration.bench.take_message().contains(QString::number(measured)));
    }
}

TEST(VoltageCurrentCalibration, WaitsForTheStoredCalibration) {
    Calibration calibration("voltage_current_v2");
    calibration.device.misbehave({.error_code = 3}, "get_calibration");
    calibration.open();
    EXPECT_FALSE(calibration.button("Calibrate Current").isEnabled()) << "it would erase the voltage's calibration";
    calibration.device.misbehave({}, "get_calibration");
    EXPECT_TRUE(TabBench::wait_for([&] { return calibration.button("Calibrate Current").isEnabled(); }));
}

TEST(CompassCalibration, CentresAndStretchesTheAxes) {
    using compass::get_calibration;
    const auto calibration = get_calibration({{{0, -3000, 4000}, {0, -1501, 2000}, {0, -7000, 7001}}});
    ASSERT_TRUE(calibration);
    EXPECT_THAT(calibration->offset, ElementsAre(500, 250, 0));
    EXPECT_THAT(calibration->gain, ElementsAre(10000, 19994, 5000));
    EXPECT_FALSE(get_calibration({{{0, -3000, 4000}, {}, {0, -7000, 7001}}})) << "an axis without a range";
    EXPECT_FALSE(get_calibration({{{0, 0, 70000}, {0, 0, 70000}, {0, 0, 70000}}})) << "the offset is too large";
    EXPECT_FALSE(get_calibration({{{0, -3000, 3000}, {0, -500, 500}, {0, -3000, 3000}}})) << "the gain is too large";
}

TEST(CompassCalibration, RestoresTheFactoryCalibration) {
    Calibration calibration("compass", "button_calibrate");
    const json factory = calibration.device.get("get_calibration");
    calibration.open();
    EXPECT_FALSE(calibration.button("Save Calibration").isEnabled());
    EXPECT_THAT(calibration.press("Remove Old Calibration"),
                ElementsAre(Call{"set_calibration", {{"offset", {0, 0, 0}}, {"gain", {10000, 10000, 10000}}}}));
    expect_shown(calibration.dialog, {"5310", "-4690", "3760", "-4240", "6370", "-6130"});
    calibration.press("Save Calibration");
    EXPECT_EQ(calibration.device.get("get_calibration"), factory);
    EXPECT_FALSE(calibration.dialog->isVisible());
    calibration.open();
    EXPECT_TRUE(calibration.button("Remove Old Calibration").isEnabled());
}

TEST(CompassCalibration, SavesNothingBesideAMagnet) {
    Calibration calibration("compass", "button_calibrate");
    calibration.open();
    calibration.device.set("get_magnetic_flux_density", {0, 0, 0});
    calibration.press("Remove Old Calibration");
    EXPECT_THAT(calibration.press("Save Calibration"), IsEmpty()) << "nothing was measured";
    EXPECT_TRUE(calibration.bench.take_message().startsWith("There is no valid calibration yet"));
    calibration.device.set("get_magnetic_flux_density", {70000, 70000, 70000});
    expect_shown(calibration.dialog, {"70000"});
    EXPECT_THAT(calibration.press("Save Calibration"), IsEmpty()) << "the offsets don't fit into the module";
    EXPECT_TRUE(calibration.bench.take_message().startsWith("There is no valid calibration yet"));
    EXPECT_TRUE(calibration.dialog->isVisible());
}

TEST(BarometerCalibration, TakesThePressureOfAPreciseBarometer) {
    Calibration calibration("barometer_v2");
    calibration.open();
    expect_shown(calibration.dialog, {"1013.250 hPa"});
    EXPECT_THAT(calibration.press("Remove Old Calibration"),
                ElementsAre(Call{"set_calibration", {{"measured_air_pressure", 0}, {"actual_air_pressure", 0}}}));
    calibration.enter<QDoubleSpinBox>("spin_actual_air_pressure", 1005.503);
    calibration.press("Calibrate Air Pressure");
    EXPECT_EQ(calibration.device.get("get_calibration")["actual_air_pressure"], 1005503);
    EXPECT_THAT(calibration.measure("get_air_pressure"), is_near(1005503, 100));
    expect_shown(calibration.dialog, {"1005.503 hPa"});
}
