#include "tests/plugin_system/tab_cases.h"

namespace {

const TabCase CASES[] = {
    {"industrial_digital_in_4",
     {{"get_value", 0b0101}, {"get_debounce_period", 250}},
     {"High", "Low", "250"},
     {},
     {{"spin_debounce_period_ms", 50}, {"button_set_period", nullptr, {{"set_debounce_period", 50}}}}},
    {"industrial_digital_out_4",
     {{"get_value", 0b0010}},
     {"Switch High", "Switch Low", "Pin 0"},
     {},
     {{"button_switch_1", nullptr, {{"set_selected_values", {{"selection_mask", 2}, {"value_mask", 0}}}}},
      {"combo_monoflop", "Pin 2"},
      {"button_go", nullptr, {{"set_monoflop", {{"selection_mask", 4}, {"value_mask", 4}, {"time", 1000}}}}}}},
    {"industrial_quad_relay",
     {{"get_value", 0b0010}, {"get_group", "nbnn"}, {"get_available_for_group", 0b0101}},
     {"Switch On", "Pin 4"},
     {},
     {{"button_switch_5",
       nullptr,
       {{"set_selected_values", {{"selection_mask", 0b100000}, {"value_mask", 0b100000}}}}}}},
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

        // A failed switch isn't shown as done.
        make_change(tab, {"button_go"});
        ASSERT_TRUE(bench.wait_for([&] { return button->text() == "Set Low"; }));
        bench.finish_calls();
        outputs.answer(patch == 0 ? "set_monoflop" : "set_selected_value", [] { throw Refusal{3}; });
        make_change(tab, {"button_set_1"});
        EXPECT_TRUE(bench.wait_for([&] { return button->text() == "Set Low"; }));
    }
}

namespace {

QStringList items(const QComboBox *combo) {
    QStringList items;
    for (int i = 0; i < combo->count(); ++i)
        items += combo->itemText(i);
    return items;
}

} // namespace

TEST(ModuleGroup, ServesTheChannelsOfItsModules) {
    TabBench bench;
    SimulatedDevice &relays = bench.simulator.plug("industrial_quad_relay", "abc", {.position = 'a'});
    bench.simulator.plug("industrial_quad_relay", "abd", {.position = 'c'});
    PluginBase *tab = bench.open("abc");
    const auto *pin = tab->findChild<QComboBox *>("combo_monoflop");
    const auto shows = [tab](int channel) {
        return tab->findChild<QWidget *>(QString("button_switch_%1").arg(channel))->isVisibleTo(tab);
    };
    const auto *time = tab->findChild<QWidget *>("spin_monoflop_time_1");
    bench.finish_calls();
    bench.finish_calls();
    EXPECT_EQ(items(pin), QStringList({"Pin 0", "Pin 1", "Pin 2", "Pin 3"}));
    EXPECT_EQ(items(tab->findChild<QComboBox *>("combo_8_11")), QStringList({"Off", "Port A", "Port C"}));
    EXPECT_TRUE(shows(3));
    EXPECT_FALSE(shows(4));
    make_change(tab, {"combo_monoflop", "Pin 1"});
    make_change(tab, {"spin_monoflop_time_1", 60'000});
    make_change(tab, {"button_go"});
    EXPECT_FALSE(time->isEnabled());

    make_change(tab, {"combo_4_7", "Port C"});
    make_change(tab, {"combo_12_15", "Port A"});
    make_change(tab, {"button_set_group"});
    EXPECT_TRUE(time->isEnabled()) << "the group doesn't serve this channel";
    EXPECT_EQ(bench.next_request(relays, "set_group"), "ncna");
    EXPECT_TRUE(bench.wait_for([&] { return pin->count() == 8; }));
    EXPECT_EQ(pin->currentText(), "Pin 4");
    EXPECT_FALSE(shows(3));
    EXPECT_TRUE(shows(4));
    EXPECT_TRUE(shows(15));
    make_change(tab, {"button_switch_12"});
    EXPECT_EQ(bench.next_request(relays, "set_selected_values"),
              json({{"selection_mask", 0x1000}, {"value_mask", 0x1000}}));
    bench.finish_calls();
    EXPECT_EQ(tab->error_count(), 0) << "channels that aren't served are no failure";
}

TEST(ModuleGroup, KeepsTheChosenPinAndAsksAgain) {
    TabBench bench;
    SimulatedDevice &relays = bench.simulator.plug("industrial_quad_relay", "abc");
    relays.misbehave({.error_code = 3, .requests = 1}, "get_group");
    PluginBase *tab = bench.open("abc");
    const auto *set = tab->findChild<QWidget *>("button_set_group");
    EXPECT_TRUE(bench.wait_for([&] { return set->isEnabled(); }));

    make_change(tab, {"combo_monoflop", "Pin 2"});
    make_change(tab, {"button_set_group"});
    bench.finish_calls();
    make_change(tab, {"button_go"});
    EXPECT_EQ(bench.next_request(relays, "set_monoflop")->at("selection_mask"), 0b0100);
}

TEST(ModuleGroup, AChoiceStaysUntilItIsSet) {
    TabBench bench;
    SimulatedDevice &relays = bench.simulator.plug("industrial_quad_relay", "abc", {.position = 'a'});
    PluginBase *tab = bench.open("abc");
    const auto *first = tab->findChild<QComboBox *>("combo_0_3"), *second = tab->findChild<QComboBox *>("combo_4_7");
    ASSERT_TRUE(bench.wait_for([&] { return second->count() == 2; }));
    relays.misbehave({.delay = 50ms}, "get_group");
    make_change(tab, {"combo_0_3", "Port A"});
    make_change(tab, {"button_set_group"});
    make_change(tab, {"combo_4_7", "Port A"}); // before get_group is answered
    bench.finish_calls();
    EXPECT_EQ(second->currentText(), "Port A");

    relays.set("get_group", "nnnn"); // by another program
    tab->stop_plugin();
    tab->start_plugin();
    EXPECT_TRUE(bench.wait_for([&] { return first->currentText() == "Off"; }));
    EXPECT_EQ(second->currentText(), "Port A");
}

TEST(ModuleGroup, ShowsAPortThatCantJoinAsOffButKeepsItsChannels) {
    TabBench bench;
    SimulatedDevice &inputs = bench.simulator.plug("industrial_digital_in_4", "abc");
    inputs.set("get_group", "nndn");
    inputs.set("get_available_for_group", 0b0001);
    PluginBase *tab = bench.add("abc");
    bench.finish_calls();
    const auto *slot = tab->findChild<QComboBox *>("combo_8_11");
    EXPECT_EQ(items(slot), QStringList("Off"));

    tab->start_plugin();
    EXPECT_TRUE(bench.wait_for([&] { return slot->count() == 2; }));
    EXPECT_EQ(slot->currentText(), "Off");
    EXPECT_TRUE(tab->findChild<QWidget *>("label_value_8")->isVisibleTo(tab));
    EXPECT_FALSE(tab->findChild<QWidget *>("label_value_0")->isVisibleTo(tab));
}
