#include "tab_cases.h"

namespace {

const TabCase CASES[] = {
    {"industrial_digital_in_4_v2",
     {{"get_value", {true, false, true, false}}},
     {"0", "High", "3", "Low"},
     {},
     {{"combo_led_config_2", "On", {{"set_channel_led_config", {{"channel", 2}, {"config", 1}}}}}}},
    {"industrial_digital_out_4_v2",
     {{"get_value", {true, false, false, false}}},
     {"Set Low", "Set High", "Channel 0"},
     {},
     {{"button_set_0", nullptr, {{"set_selected_value", {{"channel", 0}, {"value", false}}}}},
      {"combo_monoflop", "Channel 3"},
      {"combo_monoflop_value_3", "Low"},
      {"spin_monoflop_time_3", 1500},
      {"button_go", nullptr, {{"set_monoflop", {{"channel", 3}, {"value", false}, {"time", 1500}}}}}}},
    {"industrial_quad_relay_v2",
     {{"get_value", {false, false, false, true}}},
     {"Switch On", "Switch Off"},
     {},
     {{"button_switch_3", nullptr, {{"set_selected_value", {{"channel", 3}, {"value", false}}}}}}},
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Digital, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST(DigitalOut, EndsAMonoflopThatOldFirmwareWouldGoOnWith) {
    for (const uint8_t patch : {0, 1}) {
        SCOPED_TRACE(int(patch));
        TabBench bench;
        SimulatedDevice &outputs =
            bench.simulator.plug("industrial_digital_out_4_v2", "abc", {.firmware = {2, 0, patch}});
        PluginBase *tab = bench.open("abc");
        const auto *button = tab->findChild<QPushButton *>("button_set_1");
        const auto *time = tab->findChild<QWidget *>("spin_monoflop_time_1");
        make_change(tab, {"combo_monoflop", "Channel 1"});
        make_change(tab, {"spin_monoflop_time_1", 60'000});
        make_change(tab, {"button_go"});
        ASSERT_TRUE(bench.wait_for([&] { return button->text() == "Set Low"; }));
        bench.finish_calls();
        bench.take_written(outputs);

        make_change(tab, {"button_set_1"});
        bench.finish_calls();
        const TabBench::Call zero_time = {"set_monoflop", {{"channel", 1}, {"value", true}, {"time", 0}}};
        const TabBench::Call direct = {"set_selected_value", {{"channel", 1}, {"value", false}}};
        EXPECT_THAT(bench.take_written(outputs), testing::ElementsAre(patch == 0 ? zero_time : direct));
        EXPECT_TRUE(bench.wait_for([&] { return time->isEnabled(); }));
        EXPECT_EQ(button->text(), "Set High");
        EXPECT_EQ(outputs.get("get_value"), json({false, false, false, false}));
    }
}
