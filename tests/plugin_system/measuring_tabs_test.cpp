#include <gmock/gmock.h>

#include <QComboBox>
#include <QSpinBox>

#include "support/tab_bench.h"

using testing::ElementsAreArray;

namespace {

using Call = TabBench::Call;

// What a user does in the tab, and what the device is told.
struct Change {
    std::string control; // object name
    json value;          // text of a combo box's item, number of a spin box, state of a check box; null for a button
    std::vector<Call> written = {};
    QStringList shown = {};
};

// One tab: what its device answers, what is shown then, what opening the tab writes, and what changes write.
struct MeasuringCase {
    std::string kind; // url part
    std::vector<Call> answers;
    QStringList shown;
    std::vector<Call> written_at_start = {};
    std::vector<Change> changes = {};
    std::array<uint8_t, 3> firmware = Placement().firmware;
};

void PrintTo(const MeasuringCase &c, std::ostream *os) {
    *os << c.kind;
}

const MeasuringCase CASES[] = {
    {"accelerometer",
     {{"get_acceleration", {{"x", 707}, {"y", 0}, {"z", 707}}},
      {"get_temperature", 23},
      {"get_configuration", {{"data_rate", 6}, {"full_scale", 2}, {"filter_bandwidth", 3}}},
      {"is_led_on", true}},
     {"X: 0.707 g", "Y: 0.000 g", "Z: 0.707 g", "Pitch: 45°", "Roll: 0°", "Temperature: 23°C"},
     // Each control that changes writes all of them as they stand at that moment.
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
    {"air_quality",
     {{"get_all_values", {87, 2, -525, 4567, 101325}}},
     {"IAQ Index: 87", "(Accuracy: Medium)", "Temperature: -5.25 °C", "Relative Humidity: 45.67 %RH",
      "Air Pressure: 1013.25 hPa (QFE)"}},
    {"ambient_light", {{"get_illuminance", 4500}}, {"Illuminance: 450.0 lx (Lux)"}},
    {"ambient_light_v2",
     {{"get_illuminance", 800001}, {"get_configuration", {3, 5}}},
     {"Illuminance: 8000.01 lx (Lux)", "Illuminance is out-of-range", "0 - 8000 lx", "300 ms"},
     {{"set_configuration", {{"illuminance_range", 3}, {"integration_time", 0}}},
      {"set_configuration", {{"illuminance_range", 3}, {"integration_time", 5}}}},
     {{"combo_illuminance_range",
       "Unlimited",
       {{"set_configuration", {{"illuminance_range", 6}, {"integration_time", 5}}}}}}},
    // Old firmware doesn't know the unlimited range. What the list can't show isn't replaced by something else.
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
    {"co2", {{"get_co2_concentration", 412}}, {"CO2 Concentration: 412 ppm"}},
    {"co2_v2",
     {{"get_all_values", {412, 2100, 5000}}},
     {"CO2: 412 PPM", "Temperature: 21.0 °C", "Relative Humidity: 50.0 %RH"}},
    {"current12",
     {{"get_current", -250}},
     {"Current: -250 mA", "Over Current: No"},
     {},
     {{"button_calibrate_zero", nullptr, {{"calibrate", nullptr}}}}},
    {"current25", {{"get_current", 12500}}, {"Current: 12.500 A"}},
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
    {"dust_detector", {{"get_dust_density", 38}}, {"Dust Density: 38 µg/m³"}},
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
    {"line", {{"get_reflectivity", 4095}}, {"Reflectivity: 4095"}},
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
    // A wire mode that there isn't selects nothing, and writes nothing.
    {"ptc_v2",
     {{"get_temperature", -20000}, {"get_wire_mode", 9}, {"get_noise_rejection_filter", 1}},
     {"Temperature: -200.0 °C"},
     {{"set_noise_rejection_filter", 1}},
     {{"combo_wire_type", "3-Wire", {{"set_wire_mode", 3}}}}},
    {"sound_intensity", {{"get_intensity", 4000}}, {"Intensity Value: 4000"}},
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
    {"uv_light", {{"get_uv_light", 625}}, {"UV Light: 62.5 mW/m²", " UV Index: 2.5 "}},
    // A saturated sensor measures -1.
    {"uv_light_v2",
     {{"get_uva", 12345}, {"get_uvb", -1}, {"get_uvi", 105}, {"get_configuration", 3}},
     {"UVA: 1234.5 mW/m²", "UVB", " UVI: 10.5 "},
     {{"set_configuration", 3}},
     {{"combo_integration_time", "800 ms", {{"set_configuration", 4}}}}},
    {"voltage", {{"get_voltage", 12080}}, {"Voltage: 12.080 V"}},
    {"xmc1400_breakout", {{"get_count", 4294967295}}, {"Count: 4294967295"}},
};

// The texts of all labels, buttons, combo boxes and spin boxes.
QStringList shown_texts(const QWidget *tab) {
    QStringList texts;
    for (const auto *widget : tab->findChildren<QWidget *>()) {
        for (const char *property : {"text", "currentText"}) {
            if (const QVariant text = widget->property(property); text.isValid() && !widget->isHidden())
                texts += text.toString();
        }
    }
    return texts;
}

void expect_shown(const QWidget *tab, const QStringList &expected) {
    const auto all_shown = [&] {
        const QStringList texts = shown_texts(tab);
        return std::all_of(expected.begin(), expected.end(), [&](const QString &text) { return texts.contains(text); });
    };
    EXPECT_TRUE(TabBench::wait_for(all_shown)) << expected.join(" | ").toStdString() << "\nare not all in\n"
                                               << shown_texts(tab).join(" | ").toStdString();
}

void change(QWidget *tab, const Change &change) {
    auto *widget = tab->findChild<QWidget *>(QString::fromStdString(change.control));
    ASSERT_TRUE(widget) << change.control;
    if (auto *combo = qobject_cast<QComboBox *>(widget)) {
        combo->setCurrentText(QString::fromStdString(change.value));
    } else if (auto *spin = qobject_cast<QSpinBox *>(widget)) {
        spin->setValue(change.value);
        emit spin->editingFinished();
    } else if (auto *button = qobject_cast<QAbstractButton *>(widget)) {
        if (change.value.is_null() || button->isChecked() != change.value)
            button->click();
    }
}

class MeasuringTabs : public testing::TestWithParam<MeasuringCase> {};

} // namespace

TEST_P(MeasuringTabs, ShowAndConfigureTheDevice) {
    const MeasuringCase &c = GetParam();
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug(c.kind, "abc", {.firmware = c.firmware});
    for (const auto &[function, value] : c.answers)
        device.set(function, value);
    PluginBase *tab = bench.open("abc");

    expect_shown(tab, c.shown);

    bench.finish_calls();
    EXPECT_THAT(bench.take_written(device), ElementsAreArray(c.written_at_start));
    for (const Change &user_change : c.changes) {
        SCOPED_TRACE(user_change.control);
        change(tab, user_change);
        bench.finish_calls();
        EXPECT_THAT(bench.take_written(device), ElementsAreArray(user_change.written));
        expect_shown(tab, user_change.shown);
    }
}

INSTANTIATE_TEST_SUITE_P(, MeasuringTabs, testing::ValuesIn(CASES), [](const auto &info) {
    return info.param.kind + (info.param.firmware == Placement().firmware ? "" : "_old_firmware");
});

TEST(MeasuringTab, LabelsFollowTheDevicesCallbacks) {
    TabBench bench;
    SimulatedDevice &current = bench.simulator.plug("current12", "abc");
    const PluginBase *tab = bench.open("abc");
    current.callback("CALLBACK_OVER_CURRENT");
    expect_shown(tab, {"Over Current: Yes"});

    SimulatedDevice &thermocouple = bench.simulator.plug("thermocouple_v2", "abd");
    tab = bench.open("abd");
    bench.next_request(thermocouple, "get_error_state"); // only once, so that the rest must come from callbacks
    bench.finish_calls();
    thermocouple.set("get_error_state", {true, false});
    expect_shown(tab, {"Current Errors: Over/Under Voltage"});
    thermocouple.set("get_error_state", {false, false});
    expect_shown(tab, {"Current Errors: None"});
}

TEST(MeasuringTab, ValuesStayWhereTheyAreWhenATextBesideThemChanges) {
    const struct {
        std::string kind;
        Call answer, other_answer;
        QString value, other_text;
    } cases[] = {
        {"ambient_light_v3", {"get_illuminance", 500}, {"get_illuminance", 0}, "Illuminance", "Illuminance is invalid"},
        {"air_quality",
         {"get_all_values", {87, 1, 2000, 4567, 101325}},
         {"get_all_values", {87, 0, 2000, 4567, 101325}},
         "IAQ Index",
         "(Accuracy: Unreliable)"},
        {"industrial_ptc",
         {"is_sensor_connected", true},
         {"is_sensor_connected", false},
         "Temperature",
         "Sensor is <font color=\"red\">not connected</font>"},
    };
    for (const auto &[kind, answer, other_answer, value, other_text] : cases) {
        SCOPED_TRACE(kind);
        TabBench bench;
        SimulatedDevice &device = bench.simulator.plug(kind, "abc");
        device.set(answer.first, answer.second);
        PluginBase *tab = bench.open("abc");
        const auto *label = tab->findChild<QLabel *>("label_" + value.toLower().replace(' ', '_'));
        ASSERT_TRUE(TabBench::wait_for([&] { return label->text() != value; }));
        bench.finish_calls();
        QApplication::processEvents();
        const QPoint place = label->mapTo(tab, QPoint());
        device.set(other_answer.first, other_answer.second);
        expect_shown(tab, {other_text});
        QApplication::processEvents();
        EXPECT_EQ(label->mapTo(tab, QPoint()), place);
    }
}
