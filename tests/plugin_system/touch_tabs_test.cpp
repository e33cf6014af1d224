#include "tests/plugin_system/tab_cases.h"

namespace {

json all_but(std::initializer_list<int> inputs) {
    json values(std::vector<bool>(13, true));
    for (const int input : inputs)
        values[size_t(input)] = false;
    return values;
}

const TabCase CASES[] = {
    // Each check box that changes when it is filled writes all of them as they are then.
    {"multi_touch",
     {{"get_electrode_config", 0b1001111111111}, {"get_electrode_sensitivity", 100}},
     {"100", "Proximity"},
     {{"set_electrode_config", 0b1101111111111}, {"set_electrode_config", 0b1001111111111}},
     {{"check_proximity", false, {{"set_electrode_config", 0b0001111111111}}},
      {"spin_electrode_sensitivity", 50},
      {"button_recalibrate", nullptr, {{"set_electrode_sensitivity", 50}, {"recalibrate", nullptr}}}}},
    {"multi_touch_v2",
     {{"get_electrode_config", all_but({10, 11})}, {"get_electrode_sensitivity", 201}},
     {"201"},
     {{"set_electrode_config", all_but({10})}, {"set_electrode_config", all_but({10, 11})}},
     {{"check_electrode_0", false, {{"set_electrode_config", all_but({0, 10, 11})}}},
      {"button_recalibrate", nullptr, {{"set_electrode_sensitivity", 201}, {"recalibrate", nullptr}}}}},
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Touch, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST(MultiTouch, ShowsASensitivityChangedByAnotherProgram) {
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("multi_touch", "abc");
    PluginBase *tab = bench.open("abc");
    bench.finish_calls();
    make_change(tab, {"spin_electrode_sensitivity", 50});
    make_change(tab, {"button_recalibrate"});
    bench.finish_calls();
    device.set("get_electrode_sensitivity", 70); // by another program
    tab->stop_plugin();
    tab->start_plugin();
    expect_shown(tab, {"70"});
}

TEST(MultiTouch, HighlightsTouchedElectrodes) {
    for (const auto &[kind, touched, nothing] :
         {std::tuple<std::string, json, json>("multi_touch", 0b1000000000111, 0),
          {"multi_touch_v2", all_but({3, 4, 5, 6, 7, 8, 9, 10, 11}), std::vector<bool>(13)}}) {
        SCOPED_TRACE(kind);
        TabBench bench;
        SimulatedDevice &device = bench.simulator.plug(kind, "abc");
        device.set("get_touch_state", nothing);
        PluginBase *tab = bench.open("abc");
        const auto get_lit = [tab] {
            QStringList lit;
            for (const auto *lamp : tab->findChildren<QLabel *>()) {
                if (lamp->styleSheet().contains("green"))
                    lit += lamp->objectName();
            }
            return lit;
        };
        device.set("get_touch_state", touched);
        const QStringList expected = {"label_electrode_0", "label_electrode_1", "label_electrode_2", "label_proximity"};
        EXPECT_TRUE(TabBench::wait_for([&] { return get_lit() == expected; })) << get_lit().join(" ").toStdString();
        device.set("get_touch_state", nothing);
        EXPECT_TRUE(TabBench::wait_for([&] { return get_lit().isEmpty(); }));
    }
}
