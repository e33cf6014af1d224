#include "tests/plugin_system/tab_cases.h"

namespace {

const TabCase CASES[] = {
    {"dual_relay",
     {{"get_state", {true, false}}},
     {"Relay 1", "Switch Off", "Relay 2", "Switch On"},
     {},
     {{"button_switch_1", nullptr, {{"set_selected_state", {{"relay", 1}, {"state", false}}}}},
      {"button_switch_2", nullptr, {{"set_selected_state", {{"relay", 2}, {"state", true}}}}, {"Switch Off"}}}},
    {"solid_state_relay",
     {{"get_state", true}},
     {"Switch Off"},
     {},
     {{"button_switch_0", nullptr, {{"set_state", false}}, {"Switch On"}},
      {"button_go", nullptr, {{"set_monoflop", {{"state", true}, {"time", 1000}}}}, {"Switch Off"}}}},
    {"solid_state_relay_v2", {}, {"Switch On"}, {}, {{"button_switch_0", nullptr, {{"set_state", true}}}}},
    {"industrial_dual_relay",
     {{"get_value", {false, true}}},
     {"Channel 0", "Switch On", "Channel 1", "Switch Off"},
     {},
     {{"button_switch_1", nullptr, {{"set_selected_value", {{"channel", 1}, {"value", false}}}}}}},
    {"industrial_dual_ac_relay",
     {{"get_channel_led_config", 3}},
     {"Channel Status"},
     {{"set_channel_led_config", {{"channel", 0}, {"config", 3}}},
      {"set_channel_led_config", {{"channel", 1}, {"config", 3}}}},
     {{"combo_led_config_1", "Heartbeat", {{"set_channel_led_config", {{"channel", 1}, {"config", 2}}}}}}},
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Relays, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST(Relays, ShowTheStateOfTheirMonoflops) {
    TabBench bench;
    SimulatedDevice &relays = bench.simulator.plug("dual_relay", "abc");
    PluginBase *tab = bench.open("abc");
    bench.finish_calls();
    const auto *first = tab->findChild<QPushButton *>("button_switch_1");
    auto *second = tab->findChild<QPushButton *>("button_switch_2");
    const QList<QPushButton *> go = tab->findChildren<QPushButton *>("button_go");

    make_change(tab, {"spin_monoflop_time_1", 300});
    go[0]->click();
    EXPECT_TRUE(bench.wait_for([&] { return first->text() == "Switch Off"; }));
    EXPECT_TRUE(bench.wait_for([&] { return first->text() == "Switch On"; })) << "the time is up";
    EXPECT_EQ(relays.get("get_state"), json({{"relay1", false}, {"relay2", false}}));

    // Switching ends a monoflop.
    make_change(tab, {"spin_monoflop_time_2", 60'000});
    go[1]->click();
    const auto *time = tab->findChild<QDoubleSpinBox *>("spin_monoflop_time_2");
    EXPECT_TRUE(bench.wait_for([&] { return second->text() == "Switch Off" && time->value() < 60'000; }));
    second->click();
    EXPECT_EQ(second->text(), "Switch On");
    EXPECT_TRUE(bench.wait_for([&] { return time->isEnabled(); }));
    bench.finish_calls();
    EXPECT_EQ(time->value(), 60'000);
    EXPECT_EQ(second->text(), "Switch On");
}

TEST(Relays, IgnoreAStateThatWasReadBeforeAClick) {
    TabBench bench;
    SimulatedDevice &relay = bench.simulator.plug("solid_state_relay", "abc");
    relay.misbehave({.delay = 100ms}, "get_state");
    PluginBase *tab = bench.open("abc");
    auto *button = tab->findChild<QPushButton *>("button_switch_0");
    relay.wait_for_request("get_state");
    button->click();
    bench.finish_calls();
    EXPECT_EQ(button->text(), "Switch Off");

    // A failed switch isn't shown as done.
    relay.misbehave({});
    relay.answer("set_state", [] { throw Refusal{3}; });
    button->click();
    bench.finish_calls();
    EXPECT_EQ(button->text(), "Switch Off");
}

TEST(Relays, KeepTheirStateWhenAnEndedMonoflopIsRead) {
    TabBench bench;
    SimulatedDevice &relay = bench.simulator.plug("solid_state_relay", "abc");
    PluginBase *tab = bench.open("abc");
    bench.finish_calls();
    relay.misbehave({.delay = 100ms, .error_code = 3, .requests = 1}, "get_monoflop");
    make_change(tab, {"button_go"});
    EXPECT_EQ(bench.next_request(relay, "set_monoflop"), json({{"state", true}, {"time", 1000}}));
    auto *button = tab->findChild<QPushButton *>("button_switch_0");
    button->click();
    button->click(); // switches it off, which ends the monoflop
    const auto *time = tab->findChild<QWidget *>("spin_monoflop_time_0");
    EXPECT_TRUE(bench.wait_for([&] { return time->isEnabled(); }));
    EXPECT_EQ(relay.get("get_state"), false);
    EXPECT_EQ(button->text(), "Switch On");
}

TEST(Relays, DontKeepAStateThatIsReportedLate) {
    TabBench bench;
    SimulatedDevice &relay = bench.simulator.plug("solid_state_relay", "abc");
    relay.set("get_state", true);
    PluginBase *tab = bench.open("abc");
    const auto *button = tab->findChild<QPushButton *>("button_switch_0");
    EXPECT_TRUE(bench.wait_for([&] { return button->text() == "Switch Off"; }));
    relay.callback("CALLBACK_MONOFLOP_DONE", false); // of a monoflop that ended before the relay was switched on
    bench.hear_callbacks();
    EXPECT_TRUE(bench.wait_for([&] { return button->text() == "Switch Off"; }));
}

TEST(Relays, ShowTheirStateWhileAnotherOneReportsFasterThanTheyAnswer) {
    TabBench bench;
    SimulatedDevice &relays = bench.simulator.plug("dual_relay", "abc");
    relays.set("get_state", {false, true});
    relays.misbehave({.delay = 100ms}, "get_state");
    PluginBase *tab = bench.open("abc");
    const auto *second = tab->findChild<QPushButton *>("button_switch_2");
    EXPECT_TRUE(bench.wait_for([&] {
        relays.callback("CALLBACK_MONOFLOP_DONE", {1, false});
        return second->text() == "Switch Off";
    }));
}

TEST(Relays, RetryReadingTheirState) {
    TabBench bench;
    SimulatedDevice &relay = bench.simulator.plug("solid_state_relay", "abc");
    relay.set("get_state", true);
    relay.misbehave({.error_code = 3, .requests = 1}, "get_state");
    PluginBase *tab = bench.open("abc");
    expect_shown(tab, {"Switch Off"});
}
