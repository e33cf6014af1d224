#include "tests/plugin_system/tab_cases.h"

namespace {

constexpr int NEVER = 32768; // longest frame duration, in ms; the tests send the frame callbacks themselves

const TabCase CASES[] = {
    {"led_strip",
     {{"get_chip_type", 102},
      {"get_channel_mapping", 216},
      {"get_clock_frequency", 500'000},
      {"get_supply_voltage", 4987},
      {"get_frame_duration", NEVER}},
     {"APA102 / DotStar (bBGR)", "bGBR", "500000", "Brightness b:", "4.987V", "32768"},
     // Values that were read are written back if they change a control.
     {{"set_chip_type", 102}, {"set_channel_mapping", 216}, {"set_frame_duration", NEVER}},
     {{"combo_chip_type", "LPD8806", {{"set_chip_type", 8806}, {"set_channel_mapping", 24}}, {"GBR"}},
      {"combo_channel_mapping", "RGB", {{"set_channel_mapping", 6}}},
      {"spin_clock_frequency_hz", 2'000'000, {{"set_clock_frequency", 2'000'000}}},
      // The new channel mapping is written even if it is the first one in its list.
      {"combo_chip_type",
       "SK6812RGBW / NeoPixel RGBW (GRBW)",
       {{"set_chip_type", 2812}, {"set_channel_mapping", 27}},
       {"RGBW", "W:"}},
      {"combo_channel_mapping", "RWBG", {{"set_channel_mapping", 57}}},
      {"combo_chip_type", "WS2811", {{"set_chip_type", 2811}, {"set_channel_mapping", 9}}, {"RBG"}},
      {"spin_frame_duration_ms", 1, {{"set_frame_duration", 10}}}}},
    {"led_strip",
     {{"get_chip_type", 2812}, {"get_frame_duration", NEVER}},
     {"Chip Type (FW Version >= 2.0.6 required for more chip types)", "WS2812 / SK6812 / NeoPixel RGB (GRB)",
      "Channel Mapping (FW Version >= 2.0.6 required)", "BGR"},
     {{"set_chip_type", 2812}, {"set_frame_duration", NEVER}},
     {{"combo_chip_type", "WS2801", {{"set_chip_type", 2801}}}},
     {2, 0, 5}},
    {"led_strip",
     {{"get_clock_frequency", 20'000}, {"get_frame_duration", NEVER}},
     {"Chip Type (FW Version >= 2.0.2 required)", "WS2801", "20000"},
     {{"set_frame_duration", NEVER}},
     {},
     {2, 0, 1}},
    {"led_strip", {{"get_frame_duration", NEVER}}, {"2000000"}, {{"set_frame_duration", NEVER}}, {}, {2, 0, 0}},
    // Several chips have the same type: the first one is selected, and the mapping is reduced to its channels.
    {"led_strip_v2",
     {{"get_chip_type", 2812}, {"get_channel_mapping", 75}, {"get_frame_duration", NEVER}},
     {"WS2812 / SK6812 / NeoPixel RGB (GRB)", "GRB"},
     {{"set_chip_type", 2812}, {"set_channel_mapping", 18}, {"set_frame_duration", NEVER}},
     {{"spin_number_of_leds", 2048, {}, {"2048"}},
      {"combo_chip_type",
       "APA102 / DotStar (bBGR)",
       {{"set_chip_type", 102}, {"set_channel_mapping", 210}},
       {"bGRB", "1536"}}}},
};

// The tab of a strip that starts a new frame only in tell_frame().
class LEDStrip : public testing::Test {
protected:
    LEDStrip() { strip.set("get_frame_duration", NEVER); }

    void open() {
        tab = bench.open("abc");
        bench.finish_calls();
        EXPECT_TRUE(bench.wait_for([&] { return tab->findChild<QWidget *>("combo_channel_mapping")->isEnabled(); }));
    }
    void open_again() {
        tab->start_plugin();
        bench.finish_calls();
        bench.finish_calls(); // the mapping is read after the chip
    }
    void set(const std::string &control, const json &value) { make_change(tab, {control, value}); }
    void click(const std::string &button) { make_change(tab, {button, nullptr}); }

    void tell_frame() {
        strip.callback("CALLBACK_FRAME_STARTED", 1);
        bench.hear_callbacks();
    }
    // Waits for the next frame and returns its values.
    std::vector<int> next_frame() {
        const json chunk = bench.next_request(strip, "set_led_values_low_level").value();
        bench.finish_calls();
        std::vector<int> values = chunk["value_chunk_data"];
        values.resize(chunk["value_length"]);
        return values;
    }
    std::vector<int> tell_and_take_frame() {
        tell_frame();
        return next_frame();
    }
    // Returns the index of the only lit LED in the next frame.
    int next_dot() {
        const std::vector<int> values = tell_and_take_frame();
        return int(std::find(values.begin(), values.end(), 255) - values.begin()) / 3;
    }
    size_t count_frames() { return strip.requests("set_led_values_low_level").size(); }

    TabBench bench;
    SimulatedDevice &strip = bench.simulator.plug("led_strip_v2", "abc");
    PluginBase *tab = nullptr;
};

using Values = std::vector<int>;

} // namespace

INSTANTIATE_TEST_SUITE_P(LEDStrips, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST_F(LEDStrip, PlaysPicturesAtThePaceOfTheModule) {
    open();
    tell_frame();
    bench.finish_calls();
    set("spin_number_of_leds", 2);
    set("spin_color_r", 1);
    set("spin_g", 2);
    set("spin_b", 3);
    EXPECT_EQ(count_frames(), 0u) << "nothing is played yet";

    click("button_show_color");
    EXPECT_EQ(next_frame(), Values({1, 2, 3, 1, 2, 3})) << "the first one goes out at once";
    click("button_clear_color");
    set("spin_number_of_leds", 1);
    bench.finish_calls();
    EXPECT_EQ(count_frames(), 1u) << "the next one when the module asks for it";
    EXPECT_EQ(tell_and_take_frame(), Values({0, 0, 0}));

    click("button_show_color");
    set("combo_chip_type", "SK6812RGBW / NeoPixel RGBW (GRBW)");
    set("spin_w", 4);
    EXPECT_EQ(tell_and_take_frame(), Values({1, 2, 3, 4}));
    set("combo_chip_type", "APA102 / DotStar (bBGR)");
    EXPECT_EQ(tell_and_take_frame(), Values({1, 2, 3, 248}));
}

TEST_F(LEDStrip, BouncesADotBetweenItsEnds) {
    open();
    set("spin_number_of_leds", 5);
    set("spin_speed", 2);
    click("button_show_moving_color_dot");
    next_frame();
    EXPECT_EQ(Values({next_dot(), next_dot(), next_dot(), next_dot(), next_dot(), next_dot()}),
              Values({2, 4, 4, 2, 0, 0}));
    set("spin_number_of_leds", 2); // the next position would have been the third LED
    EXPECT_EQ(next_dot(), 0);
    click("button_show_moving_color_dot");
    set("spin_speed", 0);
    EXPECT_EQ(Values({next_dot(), next_dot()}), Values({0, 0}));
}

TEST_F(LEDStrip, MovesARainbow) {
    open();
    auto *gradient = tab->findChild<QWidget *>("button_show_moving_color_gradient");
    EXPECT_FALSE(gradient->isEnabled()) << "one LED is no rainbow";
    set("spin_number_of_leds", 4);
    set("spin_speed", 100);
    set("slider_intensity", 50);
    click("button_show_moving_color_gradient");
    EXPECT_EQ(next_frame(), Values({127, 0, 0, 127, 0, 0, 0, 0, 127, 0, 127, 0}));
    EXPECT_EQ(tell_and_take_frame(), Values({0, 127, 0, 127, 0, 0, 127, 0, 0, 0, 0, 127}));

    set("spin_number_of_leds", 1);
    EXPECT_FALSE(gradient->isEnabled());
    tell_frame();
    bench.finish_calls();
    EXPECT_EQ(count_frames(), 2u);
}

TEST_F(LEDStrip, GetsNoFrameBeforeTheLastHasArrived) {
    open();
    strip.misbehave({.delay = 1s}, "set_led_values_low_level");
    click("button_show_color");
    for (int i = 0; i < 10; ++i)
        tell_frame();
    next_frame();
    EXPECT_EQ(count_frames(), 1u);

    strip.misbehave({.error_code = 3}, "set_led_values_low_level");
    tell_and_take_frame();
    EXPECT_EQ(tab->error_count(), 1);
    strip.misbehave({});
    EXPECT_EQ(tell_and_take_frame(), Values({255, 0, 0})) << "a lost frame doesn't end the picture";

    strip.misbehave({.delay = 200ms}, "set_led_values_low_level");
    tell_frame();
    EXPECT_TRUE(bench.next_request(strip, "set_led_values_low_level"));
    async_next_session(); // simulates a lost connection, which drops the answer
    tab->pause_plugin();
    strip.misbehave({});
    const QSignalSpy started(tab, &PluginBase::started);
    tab->resume_plugin();
    EXPECT_TRUE(bench.wait_for([&] { return started.count() == 1; }));
    EXPECT_EQ(tell_and_take_frame(), Values({255, 0, 0}));
}

TEST_F(LEDStrip, ReportsItsFramesOnlyWhileTheTabRuns) {
    const char *const is_enabled = "get_frame_started_callback_configuration";
    for (const bool enabled : {false, true}) {
        strip.set(is_enabled, enabled);
        open();
        EXPECT_EQ(strip.get(is_enabled), true);
        click("button_show_color");
        tell_and_take_frame();
        tab->stop_plugin();
        bench.finish_calls();
        EXPECT_EQ(strip.get(is_enabled), enabled);

        const size_t frames = count_frames();
        tell_frame();
        bench.finish_calls();
        EXPECT_EQ(count_frames(), frames);
        tab->start_plugin();
        bench.finish_calls();
        EXPECT_EQ(tell_and_take_frame(), Values({255, 0, 0})) << "the picture goes on";
        tab->stop_plugin();
        bench.finish_calls();
        bench.close("abc");
    }
}

TEST_F(LEDStrip, KeepsTheModulesMappingWhenTheChipCantBeRead) {
    strip.set("get_chip_type", 102);
    strip.set("get_channel_mapping", 216);
    strip.misbehave({.error_code = 3}, "get_chip_type");
    tab = bench.open("abc");
    bench.finish_calls();
    EXPECT_FALSE(tab->findChild<QWidget *>("combo_channel_mapping")->isEnabled());
    strip.misbehave({});
    expect_shown(tab, {"APA102 / DotStar (bBGR)", "bGBR"});
    bench.finish_calls();
    EXPECT_EQ(strip.get("get_channel_mapping"), 216);
}

TEST_F(LEDStrip, KeepsTheChosenChipOfTheModulesType) {
    const QStringList chosen = {"SK6812RGBW / NeoPixel RGBW (GRBW)", "GRBW"};
    open();
    set("combo_chip_type", chosen[0].toStdString());
    set("combo_channel_mapping", chosen[1].toStdString());
    bench.finish_calls();
    tab->stop_plugin();
    open_again();
    expect_shown(tab, chosen);
    EXPECT_EQ(strip.get("get_channel_mapping"), 75);

    // The tab writes back what it shows, even if another program has changed the mapping.
    set("combo_chip_type", "WS2812 / SK6812 / NeoPixel RGB (GRB)");
    bench.finish_calls();
    tab->stop_plugin();
    strip.set("get_channel_mapping", 75);
    open_again();
    expect_shown(tab, {"GRB"});
    EXPECT_EQ(strip.get("get_channel_mapping"), 18);
}

TEST(FirstLEDStrip, GetsItsFramesInPackets) {
    TabBench bench;
    SimulatedDevice &strip = bench.simulator.plug("led_strip", "abc");
    strip.set("get_frame_duration", NEVER);
    PluginBase *tab = bench.open("abc");
    bench.finish_calls();
    bench.take_written(strip);

    const auto repeat = [](int value, size_t count, size_t size) {
        std::vector<int> values(count, value);
        values.resize(size);
        return json(values);
    };
    const auto packet = [&](int index, int count) -> TabBench::Call {
        return {"set_rgb_values",
                {{"index", index},
                 {"length", count},
                 {"r", repeat(255, size_t(count), 16)},
                 {"g", repeat(0, 16, 16)},
                 {"b", repeat(7, size_t(count), 16)}}};
    };
    make_change(tab, {"spin_number_of_leds", 18});
    make_change(tab, {"spin_b", 7});
    make_change(tab, {"button_show_color", nullptr});
    bench.finish_calls();
    EXPECT_EQ(bench.take_written(strip), std::vector({packet(0, 16), packet(16, 2)}));

    // With a single LED, the gradient has as many colours as a packet has LEDs.
    make_change(tab, {"spin_number_of_leds", 1});
    make_change(tab, {"spin_speed", 100});
    make_change(tab, {"slider_intensity", 100});
    make_change(tab, {"button_show_moving_color_gradient", nullptr});
    strip.callback("CALLBACK_FRAME_RENDERED", 18);
    EXPECT_TRUE(bench.wait_for([&] { return strip.get("get_rgb_values", {0, 1})["g"][0] == 255; }));
    EXPECT_EQ(strip.get("get_rgb_values", {0, 1})["r"][0], 223);

    make_change(tab, {"combo_chip_type", "SK6812RGBW / NeoPixel RGBW (GRBW)"});
    make_change(tab, {"spin_number_of_leds", 13});
    make_change(tab, {"spin_w", 9});
    make_change(tab, {"button_show_color", nullptr});
    bench.finish_calls();
    bench.take_written(strip);
    strip.callback("CALLBACK_FRAME_RENDERED", 1);
    EXPECT_EQ(bench.next_request(strip, "set_rgbw_values")->at("w"), repeat(9, 12, 12));
    EXPECT_EQ(bench.next_request(strip, "set_rgbw_values")->at("w"), repeat(9, 1, 12));
}
