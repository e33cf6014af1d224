#include "tests/plugin_system/tab_cases.h"

#include "bindings/quorblet_laser_range_finder.h"
#include "widgets/plot_widget.h"

using Call = TabBench::Call;

namespace {

Call configured(int acquisition_count, bool quick_termination, int threshold, int frequency) {
    return {"set_configuration",
            {{"acquisition_count", acquisition_count},
             {"enable_quick_termination", quick_termination},
             {"threshold_value", threshold},
             {"measurement_frequency", frequency}}};
}

const TabCase CASES[] = {
    {"laser_range_finder",
     {{"get_sensor_hardware_version", 3},
      {"get_distance", 99},
      {"get_velocity", -125},
      {"get_configuration", {16, true, 0, 100}},
      {"get_moving_average", {50, 0}},
      {"is_laser_enabled", true}},
     {"Distance: 99 cm", "Velocity: -1.25 m/s", "16", "100", "50"},
     {configured(16, true, 0, 100)},
     {{"check_enable_laser", false, {{"disable_laser", nullptr}}},
      {"check_automatic_threshold", false, {configured(16, true, 1, 100)}},
      {"spin_threshold", 200, {configured(16, true, 200, 100)}},
      {"spin_moving_average_for_velocity",
       5,
       {{"set_moving_average", {{"distance_average_length", 50}, {"velocity_average_length", 5}}}}}}},
    // Old firmware can't report the version of its sensor, which is always the old one.
    {"laser_range_finder",
     {{"get_distance", 1234}, {"get_mode", 0}},
     {"Distance: 12.34 m", "Distance: 1cm resolution, 40m max"},
     {{"set_mode", 0}},
     {{"combo_mode", "Velocity: 0.25 m/s resolution, 31.75m/s max", {{"set_mode", 2}}}},
     {2, 0, 2}},
    {"laser_range_finder_v2",
     {{"get_distance", 100},
      {"get_velocity", 0},
      {"get_configuration", {255, false, 7, 0}},
      {"get_moving_average", {255, 1}},
      {"get_enable", false}},
     {"Distance: 1.00 m", "7", "255"},
     {configured(255, false, 7, 0)},
     {{"check_enable_laser", true, {{"set_enable", true}}},
      {"check_automatic_frequency_disable_for_velocity", false, {configured(255, false, 7, 10)}},
      {"spin_frequency_hz", 500, {configured(255, false, 7, 500)}}}},
};

struct LaserRangeFinder : testing::Test {
    // Returns which of these controls are visible. Plots are represented by their legends.
    QStringList get_visible() {
        QStringList visible;
        for (const QString name : {"label_distance", "label_velocity", "combo_mode", "spin_moving_average_for_distance",
                                   "spin_moving_average_for_velocity", "spin_frequency_hz", "spin_threshold"}) {
            if (const auto *widget = tab->findChild<QWidget *>(name); widget && widget->isVisible())
                visible += name;
        }
        return visible;
    }
    void expect_visible(const QStringList &expected) {
        EXPECT_TRUE(bench.wait_for([&] { return get_visible() == expected; })) << get_visible().join(" ").toStdString();
    }

    TabBench bench;
    PluginBase *tab = nullptr;
};

} // namespace

INSTANTIATE_TEST_SUITE_P(LaserRangeFinder, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST_F(LaserRangeFinder, TheOldSensorShowsWhatItsModeMeasures) {
    SimulatedDevice &device = bench.simulator.plug<QuorbletLaserRangeFinder>("abc");
    device.set("get_sensor_hardware_version", 1);
    device.set("get_mode", 3);
    tab = bench.open("abc");
    expect_visible({"label_velocity", "combo_mode", "spin_moving_average_for_velocity"});
    make_change(tab, {"combo_mode", "Distance: 1cm resolution, 40m max"});
    expect_visible({"label_distance", "combo_mode", "spin_moving_average_for_distance"});
}

TEST_F(LaserRangeFinder, TheNewSensorShowsAVelocityAtAFixedFrequency) {
    const QStringList all = {
        "label_distance",    "label_velocity", "spin_moving_average_for_distance", "spin_moving_average_for_velocity",
        "spin_frequency_hz", "spin_threshold"};
    const QStringList without_velocity = {"label_distance", "spin_moving_average_for_distance", "spin_frequency_hz",
                                          "spin_threshold"};
    for (const std::string kind : {"laser_range_finder", "laser_range_finder_v2"}) {
        SimulatedDevice &device = bench.simulator.plug(kind, kind == "laser_range_finder" ? "abc" : "abd");
        device.set("get_configuration", {128, false, 0, 0});
        tab = bench.open(device.uid());
        bench.finish_calls();
        expect_visible(without_velocity);
        auto *frequency = tab->findChild<QSpinBox *>("spin_frequency_hz");
        EXPECT_FALSE(frequency->isEnabled());
        EXPECT_FALSE(tab->findChild<QSpinBox *>("spin_threshold")->isEnabled());
        const auto *automatic = tab->findChild<QCheckBox *>("check_automatic_frequency_disable_for_velocity");
        ASSERT_TRUE(bench.wait_for([&] { return automatic->isEnabled(); }));
        make_change(tab, {"check_automatic_frequency_disable_for_velocity", false});
        expect_visible(all);
        EXPECT_TRUE(frequency->isEnabled());
    }
}
