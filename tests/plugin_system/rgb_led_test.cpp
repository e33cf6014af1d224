#include "tests/plugin_system/tab_cases.h"

namespace {

json color(int r, int g, int b) {
    return {{"r", r}, {"g", g}, {"b", b}};
}

// The other controls follow each change, and the LED gets each colour once.
const std::vector<Change> CHANGES = {
    {"button_red", nullptr, {{"set_rgb_value", color(255, 0, 0)}}, {"0", "255", "128"}},
    {"spin_h", 120, {{"set_rgb_value", color(1, 255, 1)}}, {"120"}},
    {"slider_b", 100, {{"set_rgb_value", color(1, 255, 100)}}, {"143"}},
    {"button_black", nullptr, {{"set_rgb_value", color(0, 0, 0)}}, {"143"}}, // greys keep the previous hue
    {"spin_l", 60, {{"set_rgb_value", color(60, 60, 60)}}, {"143", "60"}},
    {"spin_h", -1, {{"set_rgb_value", color(60, 60, 60)}}, {"-1"}},
    {"spin_s", 255, {{"set_rgb_value", color(60, 60, 60)}}, {"-1"}},
    {"spin_h", 0, {{"set_rgb_value", color(120, 0, 0)}}, {"120"}},
};

const TabCase CASES[] = {
    {"rgb_led",
     {{"get_rgb_value", {10, 20, 30}}},
     {"10", "20", "30", "210", "128"},
     {{"set_rgb_value", color(10, 20, 30)}},
     CHANGES},
    {"rgb_led_v2",
     {{"get_rgb_value", {7, 7, 7}}},
     {"7"},
     {{"set_rgb_value", color(7, 7, 7)}},
     {{"button_yellow", nullptr, {{"set_rgb_value", color(255, 255, 0)}}, {"60"}}}},
    {"rgb_led_button",
     {{"get_color", {1, 2, 255}}, {"get_button_state", 0}},
     {"Pressed", "255"},
     {{"set_color", {{"red", 1}, {"green", 2}, {"blue", 255}}}},
     {{"slider_g", 3, {{"set_color", {{"red", 1}, {"green", 3}, {"blue", 255}}}}}}},
};

} // namespace

INSTANTIATE_TEST_SUITE_P(RGBLEDs, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST(RGBLED, ShowsItsColorAndConfirmsItWhileTheTabRuns) {
    TabBench bench;
    SimulatedDevice &led = bench.simulator.plug("rgb_led", "abc");
    led.misbehave({.error_code = 3}, "get_rgb_value");
    PluginBase *tab = bench.open("abc");
    bench.finish_calls();
    auto *preset = tab->findChild<QAbstractButton *>("button_cyan");
    EXPECT_FALSE(preset->isEnabled()) << "the LED's colour isn't known yet";

    led.misbehave({});
    EXPECT_TRUE(bench.wait_for([&] { return preset->isEnabled(); }));
    preset->click();
    bench.finish_calls();
    EXPECT_EQ(led.get("get_rgb_value"), color(0, 255, 255));
    EXPECT_TRUE(led.requests("set_rgb_value").back().response_expected);
    const QImage swatch = tab->findChild<QLabel *>("label_color")->grab().toImage();
    EXPECT_EQ(swatch.pixelColor(swatch.rect().center()), Qt::cyan);

    tab->stop_plugin();
    preset->click();
    bench.finish_calls();
    EXPECT_FALSE(led.requests("set_rgb_value").back().response_expected);
}

TEST(RGBLED, KeepsTheEnteredSaturationWhenItsColorIsRead) {
    TabBench bench;
    SimulatedDevice &led = bench.simulator.plug("rgb_led", "abc");
    led.set("get_rgb_value", {10, 20, 30});
    PluginBase *tab = bench.open("abc");
    bench.finish_calls();
    make_change(tab, {"spin_s", 200});
    bench.finish_calls();
    tab->stop_plugin();
    tab->start_plugin();
    bench.finish_calls();
    EXPECT_EQ(tab->findChild<QSpinBox *>("spin_s")->value(), 200) << "the colour alone would give another one";
}

TEST(RGBLEDButton, ShowsWhetherItIsPressedAlsoWhileAnotherTabIsOpen) {
    TabBench bench;
    SimulatedDevice &button = bench.simulator.plug("rgb_led_button", "abc");
    button.set("get_button_state", 1);
    PluginBase *tab = bench.open("abc");
    expect_shown(tab, {"Released"});
    bench.finish_calls();
    tab->stop_plugin();
    button.set("get_button_state", 0);
    expect_shown(tab, {"Pressed"});
    button.set("get_button_state", 1);
    expect_shown(tab, {"Released"});
}
