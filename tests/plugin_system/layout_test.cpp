#include "tests/plugin_system/tab_cases.h"

TEST(MeasuringTab, ValuesStayWhereTheyAreWhenATextBesideThemChanges) {
    const struct {
        std::string kind;
        TabBench::Call answer, other_answer;
        QString value, other_text;
    } cases[] = {
        {"ambient_light_v3", {"get_illuminance", 500}, {"get_illuminance", 0}, "Illuminance", "Illuminance is invalid"},
        {"air_quality",
         {"get_all_values", {87, 1, 2000, 4567, 101325}},
         {"get_all_values", {87, 0, 2000, 4567, 101325}},
         "IAQ Index",
         "(Accuracy: Unreliable)"},
        {"industrial_ptc",
         {"get_temperature", 2345}, // fixed, since a wider text would move the label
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

TEST(Tabs, AreNoWiderThanTheWindowAsItOpens) {
    constexpr int ROOM = 910; // in pixels, between the margins
    TabBench bench;
    for (const DeviceClass *kind : device_classes()) {
        if (kind->identifier == 0 || kind->url_part == "oxa")
            continue;
        bench.simulator.plug(*kind, "abc");
        EXPECT_LE(bench.add("abc")->minimumSizeHint().width(), ROOM) << kind->url_part;
        bench.close("abc");
        bench.simulator.unplug("abc");
    }
}
