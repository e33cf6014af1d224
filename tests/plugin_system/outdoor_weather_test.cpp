#include <gmock/gmock.h>

#include "tests/support/tab_bench.h"

using testing::ElementsAre;

namespace {

class OutdoorWeatherTab : public testing::Test {
protected:
    OutdoorWeatherTab() {
        device.cancel("station"); // only the tests send data
        device.cancel("sensor");
        tab = bench.open("abc");
    }

    void receive(const char *getter, const json &identifiers) {
        device.set(getter, identifiers);
        tab->stop_plugin(); // restarts the tab, which asks only every ten seconds
        tab->start_plugin();
    }
    QComboBox *selector(const char *sort) const { return tab->findChild<QWidget *>(sort)->findChild<QComboBox *>(); }
    QStringList values(const char *sort) const {
        QStringList texts;
        for (const auto *label :
             tab->findChild<QWidget *>(sort)->findChildren<QLabel *>(QRegularExpression("^label_"))) {
            if (!label->buddy())
                texts += label->text();
        }
        return texts;
    }
    void expect_values(const char *sort, const QStringList &expected) const {
        EXPECT_TRUE(TabBench::wait_for([&] { return values(sort) == expected; }))
            << values(sort).join(" | ").toStdString();
    }

    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("outdoor_weather", "abc");
    PluginBase *tab;
};

json station(int temperature, int wind_direction, bool battery_low) {
    return {temperature, 65, 12, 34, 1234, wind_direction, battery_low, 17};
}

} // namespace

TEST_F(OutdoorWeatherTab, ShowsTheSelectedTransmitter) {
    EXPECT_EQ(selector("station")->currentText(), "No Stations found");
    EXPECT_EQ(selector("sensor")->currentText(), "No Sensors found");
    EXPECT_FALSE(selector("station")->isEnabled());
    expect_values("sensor", {"---", "---", "---"});

    device.set("get_station_data", station(-53, 15, true), 97);
    device.set("get_station_data", station(215, 255, false), 12);
    device.set("get_sensor_data", {-100, 80, 3}, 200);
    device.set("get_sensor_identifiers", {200});
    receive("get_station_identifiers", {97});
    expect_values("station", {"-5.3", "65", "1.2", "3.4", "123.4", "NNW", "<font color='red'>Low</font>", "17"});
    expect_values("sensor", {"-10.0", "80", "3"});

    // A new station doesn't replace the selected one.
    receive("get_station_identifiers", {12, 97});
    ASSERT_TRUE(TabBench::wait_for([&] { return selector("station")->count() == 2; }));
    EXPECT_EQ(selector("station")->currentText(), "97");
    selector("station")->setCurrentIndex(0);
    expect_values("station", {"21.5", "65", "1.2", "3.4", "123.4", "<font color='red'>Unknown (Station Error)</font>",
                              "OK", "17"});

    // Values of one station must never be shown for another.
    device.misbehave({.error_code = 3}, "get_station_data");
    receive("get_station_identifiers", {97});
    const QStringList nothing = {"---", "---", "---", "---", "---", "---", "---", "---"};
    expect_values("station", nothing);
    EXPECT_EQ(selector("station")->currentText(), "97");

    receive("get_station_identifiers", json::array());
    ASSERT_TRUE(TabBench::wait_for([&] { return !selector("station")->isEnabled(); }));
    EXPECT_EQ(selector("station")->currentText(), "No Stations found");
}
