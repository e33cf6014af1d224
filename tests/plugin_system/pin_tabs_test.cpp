#include "tests/plugin_system/tab_cases.h"

namespace {

using Call = TabBench::Call;

const TabCase CASES[] = {
    {"io4",
     {{"get_configuration", {0b0011, 0b0101}}, {"get_value", 0b0100}, {"get_debounce_period", 250}},
     {"Input", "Output", "Pull-Up", "Default", "250"},
     {},
     {{"combo_pin", "2", {}, {"Output", "High"}},
      {"combo_value", "Low"},
      {"button_save", nullptr, {{"set_configuration", {{"selection_mask", 4}, {"direction", "o"}, {"value", false}}}}},
      {"combo_direction", "Input", {}, {"Config:"}},
      {"spin_debounce_period_ms", 50}}},
    {"io16",
     {{"get_port_configuration", {0b00001111, 0b00110011}}},
     {"A0", "B7", "Input", "Output", "Pull-Up", "Default"},
     {},
     {{"combo_pin", "B4"},
      {"button_go",
       nullptr,
       {{"set_port_monoflop", {{"port", "b"}, {"selection_mask", 16}, {"value_mask", 16}, {"time", 1000}}}}},
      {"combo_pin", "B3"},
      {"combo_value", "Pull-Up"},
      {"button_save",
       nullptr,
       {{"set_port_configuration", {{"port", "b"}, {"selection_mask", 8}, {"direction", "i"}, {"value", true}}}}}}},
    {"io4_v2",
     {{"get_configuration", {"o", true}}},
     {"0", "Output", "High"},
     {},
     {{"combo_channel", "2"},
      {"combo_direction", "Input", {}, {"Configuration:", "Pull-Up"}},
      {"button_save", nullptr, {{"set_configuration", {{"channel", 2}, {"direction", "i"}, {"value", true}}}}}}},
    {"io16_v2",
     {{"get_configuration", {"i", false}}},
     {"0 (A0)", "15 (B7)", "Input", "Default"},
     {},
     {{"combo_channel", "9 (B1)"},
      {"combo_direction", "Output"},
      {"button_save", nullptr, {{"set_configuration", {{"channel", 9}, {"direction", "o"}, {"value", false}}}}}}},
};

QString text(const QWidget *tab, const QString &label) {
    return tab->findChild<QLabel *>(label)->text();
}

QString selected(const QWidget *tab, const QString &combo) {
    return tab->findChild<QComboBox *>(combo)->currentText();
}

} // namespace

INSTANTIATE_TEST_SUITE_P(Pins, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST(Pins, ShowAMonoflopOfTheirPortOnly) {
    TabBench bench;
    SimulatedDevice &pins = bench.simulator.plug("io16", "abc");
    pins.set("get_port_configuration", {0, 0});
    pins.set("get_port", 0);
    PluginBase *tab = bench.open("abc");
    bench.finish_calls();
    for (const char *pin : {"A2", "B2"}) {
        make_change(tab, {"combo_pin", pin});
        make_change(tab,
                    {pin[0] == 'A' ? "spin_monoflop_time_2" : "spin_monoflop_time_10", pin[0] == 'A' ? 60'000 : 300});
        make_change(tab, {"button_go"});
    }
    EXPECT_TRUE(bench.wait_for([&] { return text(tab, "label_value_10") == "High"; }));
    EXPECT_EQ(selected(tab, "combo_value"), "High") << "the selected pin's editor follows";
    EXPECT_TRUE(bench.wait_for([&] { return text(tab, "label_time_remaining_10") == "0"; }));
    EXPECT_TRUE(bench.wait_for([&] { return text(tab, "label_value_10") == "Low"; }));
    EXPECT_EQ(text(tab, "label_value_2"), "High");
    EXPECT_NE(text(tab, "label_time_remaining_2"), "0");

    // Configuring a pin ends its monoflop.
    make_change(tab, {"combo_pin", "A2"});
    make_change(tab, {"combo_direction", "Input"});
    make_change(tab, {"button_save"});
    EXPECT_TRUE(bench.wait_for([&] { return text(tab, "label_time_remaining_2") == "0"; }));
    EXPECT_FALSE(tab->findChild<QWidget *>("button_go")->isEnabled()) << "an input has no monoflop";
    EXPECT_EQ(tab->error_count(), 0);
}

TEST(Pins, EndAMonoflopThatOldFirmwareWouldContinue) {
    for (const uint8_t patch : {2, 3}) {
        SCOPED_TRACE(int(patch));
        TabBench bench;
        SimulatedDevice &pins = bench.simulator.plug("io4_v2", "abc", {.firmware = {2, 0, patch}});
        pins.set("get_configuration", {"o", false});
        PluginBase *tab = bench.open("abc");
        bench.finish_calls();
        make_change(tab, {"spin_monoflop_time_0", 60'000});
        make_change(tab, {"button_go"});
        EXPECT_TRUE(bench.wait_for([&] { return text(tab, "label_value_0") == "High"; }));
        bench.finish_calls();
        bench.take_written(pins);

        make_change(tab, {"combo_value", "Low"});
        make_change(tab, {"button_save"});
        bench.finish_calls();
        std::vector<Call> expected = {{"set_configuration", {{"channel", 0}, {"direction", "o"}, {"value", false}}}};
        if (patch == 2)
            expected.emplace_back("set_selected_value", json{{"channel", 0}, {"value", false}});
        EXPECT_THAT(bench.take_written(pins), testing::ElementsAreArray(expected));
        EXPECT_TRUE(bench.wait_for([&] { return text(tab, "label_time_remaining_0") == "0"; }));
        EXPECT_TRUE(bench.wait_for([&] { return text(tab, "label_value_0") == "Low"; }));
    }
}

TEST(Pins, CannotBeSavedBeforeTheirConfigurationIsKnown) {
    TabBench bench;
    SimulatedDevice &pins = bench.simulator.plug("io4_v2", "abc");
    std::atomic<int> refused = 0;
    pins.set("get_configuration", {"o", true}, 0);
    pins.answer("get_configuration", [&](int channel) {
        if (channel == 3) {
            ++refused;
            throw Refusal{3};
        }
        return pins.get("get_configuration", channel);
    });
    PluginBase *tab = bench.open("abc");
    bench.finish_calls();
    EXPECT_EQ(selected(tab, "combo_direction"), "") << "not before all are known";
    make_change(tab, {"combo_channel", "3"});
    EXPECT_EQ(selected(tab, "combo_direction"), "");
    EXPECT_FALSE(tab->findChild<QWidget *>("button_go")->isEnabled());
    make_change(tab, {"button_save"});
    bench.finish_calls();
    EXPECT_TRUE(bench.take_written(pins).empty());
    make_change(tab, {"combo_channel", "0"});
    EXPECT_EQ(selected(tab, "combo_direction"), "Output");
    tab->stop_plugin(); // stops the retries
    bench.finish_calls();
    EXPECT_GE(refused, 1);
    EXPECT_EQ(tab->error_count(), refused);
}

TEST(Pins, RetryReadingTheirConfiguration) {
    TabBench bench;
    SimulatedDevice &pins = bench.simulator.plug("io4_v2", "abc");
    pins.set("get_configuration", {"o", true});
    pins.misbehave({.error_code = 3, .requests = 1}, "get_configuration");
    PluginBase *tab = bench.open("abc");
    EXPECT_TRUE(bench.wait_for([&] { return selected(tab, "combo_direction") == "Output"; }));
}

TEST(Pins, SaveWhatIsEnteredEachTime) {
    for (const std::string kind : {"io4", "io16"}) {
        SCOPED_TRACE(kind);
        TabBench bench;
        SimulatedDevice &pins = bench.simulator.plug(kind, "abc");
        const bool has_ports = kind == "io16";
        const std::string levels = has_ports ? "get_port" : "get_value",
                          configuration = has_ports ? "get_port_configuration" : "get_configuration";
        pins.set(configuration, {0, 0});
        pins.set(levels, 0);
        PluginBase *tab = bench.open("abc");
        bench.finish_calls();
        // Delays the answers, so that a stale level arrives after each "Save".
        pins.misbehave({.delay = 50ms}, levels);
        pins.misbehave({.delay = 55ms}, configuration);
        make_change(tab, {"combo_value", "High"});
        for (int i = 0; i < 3; ++i) {
            make_change(tab, {"button_save"});
            bench.finish_calls();
            QTest::qWait(20);
            EXPECT_EQ(selected(tab, "combo_value"), "High");
        }
        const std::vector<Call> written = bench.take_written(pins);
        ASSERT_EQ(written.size(), 3u);
        for (const auto &[function, values] : written)
            EXPECT_EQ(values["value"], true);
    }
}

TEST(Pins, ShowASavedLevelUntilANewerOneIsRead) {
    TabBench bench;
    SimulatedDevice &pins = bench.simulator.plug("io4", "abc");
    pins.set("get_configuration", {0, 0});
    pins.set("get_value", 0);
    PluginBase *tab = bench.open("abc");
    bench.finish_calls();
    pins.misbehave({.delay = 50ms}, "get_value");
    const auto wait_for_poll = [&] {
        const size_t asked = pins.requests("get_value").size();
        ASSERT_TRUE(bench.wait_for([&] { return pins.requests("get_value").size() > asked; }));
        QCoreApplication::processEvents(); // handles the answer to the previous one
    };
    make_change(tab, {"combo_value", "High"});
    wait_for_poll();
    make_change(tab, {"button_save"});
    wait_for_poll();
    make_change(tab, {"combo_pin", "1"});
    make_change(tab, {"combo_pin", "0"});
    EXPECT_EQ(selected(tab, "combo_value"), "High");
    pins.set("get_value", 0);
    EXPECT_TRUE(bench.wait_for([&] { return text(tab, "label_value_0") == "Low"; }));
}

TEST(Pins, KeepTheDirectionThatTheUserHasChosen) {
    {
        TabBench bench;
        SimulatedDevice &pins = bench.simulator.plug("io4", "abc");
        pins.set("get_configuration", {0, 0});
        PluginBase *tab = bench.open("abc");
        bench.finish_calls();
        make_change(tab, {"spin_monoflop_time_0", 200});
        make_change(tab, {"button_go"});
        make_change(tab, {"combo_direction", "Input"});
        EXPECT_TRUE(bench.wait_for([&] { return text(tab, "label_value_0") == "High"; }));
        EXPECT_TRUE(bench.wait_for([&] { return text(tab, "label_value_0") == "Low"; }));
        EXPECT_EQ(selected(tab, "combo_direction"), "Input");
        EXPECT_EQ(selected(tab, "combo_value"), "Default");
    }
    TabBench bench;
    SimulatedDevice &pins = bench.simulator.plug("io4_v2", "abc");
    pins.set("get_configuration", {"o", false});
    PluginBase *tab = bench.open("abc");
    bench.finish_calls();
    pins.misbehave({.delay = 200ms}, "get_configuration");
    make_change(tab, {"combo_value", "High"});
    make_change(tab, {"button_save"});
    make_change(tab, {"combo_direction", "Input"});
    bench.finish_calls();
    EXPECT_EQ(selected(tab, "combo_direction"), "Input") << "the answer has the values saved before";
}
