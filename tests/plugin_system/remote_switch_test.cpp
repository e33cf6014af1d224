#include "tests/plugin_system/tab_cases.h"

#include <QPlainTextEdit>

namespace {

using Calls = std::vector<TabBench::Call>;

json code(int house_code, int receiver_code, int switch_to) {
    return {{"house_code", house_code}, {"receiver_code", receiver_code}, {"switch_to", switch_to}};
}

json to_unit(int address, int unit, const std::string &name, int value) {
    return {{"address", address}, {"unit", unit}, {name, value}};
}

Calls with_repeats(int repeats, const std::string &function, const json &values) {
    return {{"set_repeats", repeats}, {function, values}};
}

// A click disables its row of buttons for a while, so each case clicks each row only once.
TabCase make_case(const std::string &kind, const std::string &switch_a, int address_of_all) {
    return {kind,
            {},
            {"Switch On", "Repeats:"},
            {},
            {{"check_1", true},
             {"check_3", true, {}, {"5"}},
             {"spin_house_code", 18},
             {"check_2", false},
             {"check_a", true},
             {"button_switch_on", nullptr, with_repeats(5, switch_a, code(16, 1, 1))},
             {"combo_type", "B Dimmer"},
             {"spin_address", 67108863},
             {"spin_unit", 15},
             {"slider_dim_value", 9},
             {"check_switch_all", true},
             {"spin_repeats", 255},
             {"button_dim", nullptr, with_repeats(255, "dim_socket_b", to_unit(address_of_all, 255, "dim_value", 9))}}};
}

const TabCase CASES[] = {make_case("remote_switch", "switch_socket", 67108863),
                         make_case("remote_switch_v2", "switch_socket_a", 0)};

} // namespace

INSTANTIATE_TEST_SUITE_P(RemoteSwitches, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST(RemoteSwitches, SendTheCodeOfTheSelectedTypeAndThenUnlock) {
    for (const std::string kind : {"remote_switch", "remote_switch_v2"}) {
        SCOPED_TRACE(kind);
        TabBench bench;
        SimulatedDevice &device = bench.simulator.plug(kind, "abc");
        PluginBase *tab = bench.open("abc");
        const std::pair<std::vector<Change>, Calls> cases[] = {
            {{{"combo_type", "B Switch"}, {"spin_repeats", 1}, {"spin_address", 77}, {"spin_unit", 3}},
             with_repeats(1, "switch_socket_b", to_unit(77, 3, "switch_to", 0))},
            {{{"combo_type", "C Switch"}, {"combo_system_code", "P"}, {"spin_device_code", 16}},
             with_repeats(1, "switch_socket_c", {{"system_code", "P"}, {"device_code", 16}, {"switch_to", 0}})}};
        for (const auto &[changes, calls] : cases) {
            for (const Change &change : changes)
                make_change(tab, change);
            const auto *on = tab->findChild<QPushButton *>("button_switch_on");
            make_change(tab, {"button_switch_off", nullptr});
            EXPECT_EQ(on->text(), "Switching...");
            EXPECT_FALSE(on->isEnabled());
            bench.finish_calls();
            EXPECT_EQ(bench.take_written(device), calls);
            expect_shown(tab, {"Switch On", "Switch Off"});
            EXPECT_TRUE(on->isEnabled());
        }

        make_change(tab, {"combo_type", "B Dimmer"});
        const auto *dim = tab->findChild<QPushButton *>("button_dim");
        make_change(tab, {"button_dim", nullptr});
        EXPECT_EQ(dim->text(), "Dimming...");
        EXPECT_FALSE(dim->isEnabled());
        expect_shown(tab, {"Dim"});
    }
}

TEST(RemoteSwitches, UnlockAfterAMissedCallback) {
    for (const std::string kind : {"remote_switch", "remote_switch_v2"}) {
        SCOPED_TRACE(kind);
        TabBench bench;
        SimulatedDevice &device = bench.simulator.plug(kind, "abc");
        PluginBase *tab = bench.open("abc");
        const auto *on = tab->findChild<QPushButton *>("button_switch_on");
        make_change(tab, {"spin_repeats", 255});
        make_change(tab, {"button_switch_on", nullptr});
        bench.finish_calls();
        const auto start_again = [&] {
            tab->pause_plugin();
            tab->resume_plugin();
            bench.finish_calls();
        };
        start_again();
        EXPECT_FALSE(on->isEnabled()) << "the module is still sending";
        device.cancel("code"); // as if it had finished while there was no connection
        start_again();
        EXPECT_TRUE(bench.wait_for([&] { return on->isEnabled(); }));

        bench.ipcon.disconnect();
        make_change(tab, {"button_switch_on", nullptr});
        EXPECT_FALSE(on->isEnabled());
        EXPECT_TRUE(bench.wait_for([&] { return on->isEnabled() && on->text() == "Switch On"; }));
    }
}

TEST(RemoteSwitch, OldFirmwareHasOnlyTypeA) {
    for (const bool is_old : {true, false}) {
        TabBench bench;
        bench.simulator.plug("remote_switch", "abc", {.firmware = {2, 0, uint8_t(is_old ? 0 : 1)}});
        PluginBase *tab = bench.open("abc");
        EXPECT_EQ(tab->findChild<QComboBox *>("combo_type")->count(), is_old ? 1 : 4);
        const auto labels = tab->findChildren<QLabel *>();
        EXPECT_EQ(std::ranges::any_of(
                      labels, [](const QLabel *label) { return label->text() == "More Types in FW Version 2.0.1"; }),
                  is_old);
    }
}

TEST(RemoteSwitchV2, LogsEachNewInputOnce) {
    TabBench bench;
    SimulatedDevice &module = bench.simulator.plug("remote_switch_v2", "abc");
    module.set("get_remote_configuration", {1, 3, true});
    module.set("get_remote_status_b", {99, 7, 1, 0, 50});
    module.set("get_remote_status_c", {"D", 16, 0, 50});
    PluginBase *tab = bench.open("abc");
    const auto *log = tab->findChild<QPlainTextEdit *>();
    const auto polled = [&](const std::string &getter) {
        const size_t before = module.requests(getter).size();
        return bench.wait_for([&] { return module.requests(getter).size() > before + 2; });
    };
    ASSERT_TRUE(polled("get_remote_status_b")); // the first input isn't logged
    // The configuration that was read from the module is written back.
    EXPECT_EQ(bench.take_written(module),
              (Calls{{"set_remote_configuration",
                      {{"remote_type", 1}, {"minimum_repeats", 3}, {"callback_enabled", true}}}}));

    module.set("get_remote_status_b", {99, 7, 0, 0, 3}); // not logged: 3 repeats don't exceed the minimum
    ASSERT_TRUE(polled("get_remote_status_b"));
    module.set("get_remote_status_b", {99, 7, 0, 0, 4});
    ASSERT_TRUE(polled("get_remote_status_b"));
    module.set("get_remote_status_b", {99, 7, 0, 0, 5});
    ASSERT_TRUE(polled("get_remote_status_b"));
    const QString input = "Remote Type - B:\nAddress = 99\nUnit = 7\nSwitch to = 0\nDim value = 0\nRepeats = %1\n";
    EXPECT_EQ(log->toPlainText(), input.arg(4) + "\n" + input.arg(5));

    make_change(tab, {"button_clear", nullptr});
    make_change(tab, {"spin_minimum_repeats", 1});
    make_change(tab, {"combo_remote_type", "C"});
    ASSERT_TRUE(polled("get_remote_status_c"));
    EXPECT_EQ(bench.take_written(module),
              (Calls{{"set_remote_configuration",
                      {{"remote_type", 2}, {"minimum_repeats", 3}, {"callback_enabled", true}}}}));
    module.set("get_remote_status_c", {"P", 1, 1, 2});
    ASSERT_TRUE(polled("get_remote_status_c"));
    EXPECT_EQ(log->toPlainText(), "Remote Type - C:\nSystem code = P\nDevice code = 1\nSwitch to = 1\nRepeats = 2\n");

    module.misbehave({.silent = true});
    const size_t asked = module.requests("get_remote_status_c").size();
    QTest::qWait(300);
    EXPECT_LE(module.requests("get_remote_status_c").size(), asked + 1) << "asks before the last answer";
}
