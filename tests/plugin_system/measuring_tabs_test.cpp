#include <gmock/gmock.h>

#include <QComboBox>
#include <QSpinBox>

#include "support/tab_bench.h"

using testing::ElementsAreArray;

namespace {

using Call = std::pair<std::string, json>; // function and values

// What a user does in the tab, and what the device is told.
struct Change {
    std::string control; // object name
    json value;          // text of a combo box's item, number of a spin box, state of a check box; null for a button
    std::vector<Call> written;
};

// One tab: what its device answers, what is shown then, what opening the tab writes, and what changes write.
struct MeasuringCase {
    std::string kind; // url part
    std::vector<Call> answers;
    QStringList shown;
    std::vector<Call> written_at_start;
    std::vector<Change> changes;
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
     {{"set_configuration", {{"data_rate", 0}, {"full_scale", 2}, {"filter_bandwidth", 0}}},
      {"set_configuration", {{"data_rate", 0}, {"full_scale", 2}, {"filter_bandwidth", 3}}},
      {"set_configuration", {{"data_rate", 6}, {"full_scale", 2}, {"filter_bandwidth", 3}}},
      {"led_on", nullptr}},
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
    {"ambient_light", {{"get_illuminance", 4500}}, {"Illuminance: 450.0 lx (Lux)"}, {}, {}},
    {"temperature", {{"get_temperature", -1234}}, {"Temperature: -12.34 °C"}, {}, {}},
};

// The texts of all labels and buttons.
QStringList shown_texts(const QWidget *tab) {
    QStringList texts;
    for (const auto *widget : tab->findChildren<QWidget *>()) {
        if (const QVariant text = widget->property("text"); text.isValid() && !widget->isHidden())
            texts += text.toString();
    }
    return texts;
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

// The calls that configure the device, since the last time.
std::vector<Call> take_written(SimulatedDevice &device, size_t &seen) {
    std::vector<Call> calls;
    const std::vector<Request> requests = device.requests();
    for (; seen < requests.size(); ++seen) {
        const FunctionInfo *function = device.device_class().find_function(requests[seen].function);
        if (function->response.empty() && function->name != "set_status_led_config")
            calls.emplace_back(requests[seen].function, requests[seen].values);
    }
    return calls;
}

class MeasuringTabs : public testing::TestWithParam<MeasuringCase> {};

} // namespace

TEST_P(MeasuringTabs, ShowAndConfigureTheDevice) {
    const MeasuringCase &c = GetParam();
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug(c.kind, "abc");
    for (const auto &[function, value] : c.answers)
        device.set(function, value);
    PluginBase *tab = bench.open("abc");

    const auto all_shown = [&] {
        const QStringList texts = shown_texts(tab);
        return std::all_of(c.shown.begin(), c.shown.end(), [&](const QString &text) { return texts.contains(text); });
    };
    EXPECT_TRUE(bench.wait_for(all_shown)) << shown_texts(tab).join(" | ").toStdString();

    size_t seen = 0;
    bench.finish_calls();
    EXPECT_THAT(take_written(device, seen), ElementsAreArray(c.written_at_start));
    for (const Change &user_change : c.changes) {
        SCOPED_TRACE(user_change.control);
        change(tab, user_change);
        bench.finish_calls();
        EXPECT_THAT(take_written(device, seen), ElementsAreArray(user_change.written));
    }
}

INSTANTIATE_TEST_SUITE_P(, MeasuringTabs, testing::ValuesIn(CASES), [](const auto &info) { return info.param.kind; });
