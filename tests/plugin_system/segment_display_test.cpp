#include "tests/plugin_system/tab_cases.h"

#include "widgets/color_button.h"

namespace {

json old_segments(const std::vector<int> &digits, int brightness, bool colon) {
    return {{"segments", digits}, {"brightness", brightness}, {"colon", colon}};
}

json all_segments(bool on) {
    const std::vector<bool> digit(8, on), colon(2, on);
    return {{"digit0", digit}, {"digit1", digit}, {"digit2", digit}, {"digit3", digit}, {"colon", colon}, {"tick", on}};
}

json with(json segments, const std::string &name, const json &value) {
    segments[name] = value;
    return segments;
}

json counter(int from, int to, int increment, int length) {
    return {{"value_from", from}, {"value_to", to}, {"increment", increment}, {"length", length}};
}

// Counters that would never end aren't started.
std::vector<Change> counters() {
    return {{"spin_to", 10, {}},           {"spin_increment", 1, {}},
            {"button_start", nullptr, {}}, {"spin_length_ms", 60'000, {}},
            {"spin_counter_from", 11, {}}, {"button_start", nullptr, {}},
            {"spin_increment", -1, {}},    {"button_start", nullptr, {{"start_counter", counter(11, 10, -1, 60'000)}}},
            {"spin_counter_from", 9, {}},  {"button_start", nullptr, {}},
            {"spin_increment", 0, {}},     {"button_start", nullptr, {}}};
}

template <class T> std::vector<T> operator+(std::vector<T> list, const std::vector<T> &more) {
    list.insert(list.end(), more.begin(), more.end());
    return list;
}

const TabCase CASES[] = {
    {"segment_display_4x7",
     {{"get_segments", old_segments({0x6c, 0, 0, 255}, 3, false)}},
     {"3"},
     {},
     std::vector<Change>{
         {"button_digit_1_top", nullptr, {{"set_segments", old_segments({109, 0, 0, 127}, 3, false)}}},
         {"button_lower_dot", nullptr, {{"set_segments", old_segments({109, 0, 0, 127}, 3, true)}}},
         {"combo_brightness", "7 (bright)", {{"set_segments", old_segments({109, 0, 0, 127}, 7, true)}}},
         {"combo_brightness", "7 (bright)", {}},
         {"button_upper_dot", nullptr, {{"set_segments", old_segments({109, 0, 0, 127}, 7, false)}}},
         {"button_all_segments_on", nullptr, {{"set_segments", old_segments({255, 255, 255, 255}, 7, true)}}},
         {"button_all_segments_off", nullptr, {{"set_segments", old_segments({0, 0, 0, 0}, 7, false)}}}} +
         counters()},
    {"segment_display_4x7_v2",
     {{"get_brightness", 200}, {"get_segments", all_segments(false)}},
     {"7 (bright)"},
     {},
     std::vector<Change>{
         {"button_upper_dot", nullptr, {{"set_segments", with(all_segments(false), "colon", {true, false})}}},
         {"combo_brightness", "2", {{"set_brightness", 2}}},
         {"button_all_segments_on", nullptr, {{"set_segments", all_segments(true)}}},
         {"button_tick_mark", nullptr, {{"set_segments", with(all_segments(true), "tick", false)}}},
         {"button_all_segments_off", nullptr, {{"set_segments", all_segments(false)}}},
         {"button_digit_4_point",
          nullptr,
          {{"set_segments",
            with(all_segments(false), "digit3", {false, false, false, false, false, false, false, true})}}}} +
         counters()},
};

QColor color_of(PluginBase *tab, const QString &lamp) {
    const QImage picture = tab->findChild<ColorButton *>(lamp)->grab().toImage();
    return picture.pixelColor(picture.rect().center());
}

} // namespace

INSTANTIATE_TEST_SUITE_P(SegmentDisplays, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST(SegmentDisplays, ShowTheirSegmentsInTheBrightnessOfTheDevice) {
    const QColor unlit(160, 160, 164);
    for (const std::string kind : {"segment_display_4x7", "segment_display_4x7_v2"}) {
        SCOPED_TRACE(kind);
        TabBench bench;
        SimulatedDevice &display = bench.simulator.plug(kind, "abc");
        if (kind == "segment_display_4x7") {
            display.set("get_segments", old_segments({0, 32, 0, 0}, 2, true));
        } else {
            display.set("get_brightness", 2);
            display.set("get_segments", {{"digit1", {false, false, false, false, false, true, false, false}},
                                         {"colon", {false, true}}});
        }
        PluginBase *tab = bench.open("abc");
        EXPECT_TRUE(bench.wait_for([&] { return color_of(tab, "button_digit_2_upper_left") == QColor(170, 0, 0); }));
        EXPECT_EQ(color_of(tab, "button_lower_dot"), QColor(170, 0, 0));
        EXPECT_EQ(color_of(tab, "button_digit_1_upper_left"), unlit);

        make_change(tab, {"combo_brightness", "3"});
        EXPECT_EQ(color_of(tab, "button_digit_2_upper_left"), QColor(187, 0, 0));
        EXPECT_EQ(color_of(tab, "button_digit_1_upper_left"), unlit);
    }
}

TEST(SegmentDisplays, FollowTheCounterUntilItHasFinished) {
    for (const std::string kind : {"segment_display_4x7", "segment_display_4x7_v2"}) {
        SCOPED_TRACE(kind);
        TabBench bench;
        SimulatedDevice &display = bench.simulator.plug(kind, "abc");
        PluginBase *tab = bench.open("abc");
        bench.finish_calls();
        const auto lit = [tab](const char *lamp) { return tab->findChild<ColorButton *>(lamp)->on(); };
        const auto start = [&](int to, int length) {
            for (const Change &change : std::vector<Change>{
                     {"spin_to", to}, {"spin_increment", 1}, {"spin_length_ms", length}, {"button_start", nullptr}})
                make_change(tab, change);
        };

        display.misbehave({.delay = 150ms}, "get_segments"); // longer than the polling period
        start(9999, 60'000);
        EXPECT_TRUE(bench.wait_for([&] { return lit("button_digit_4_top"); })); // shows 0

        // While the display is slow, at most one read is pending.
        bench.finish_calls();
        display.misbehave({.delay = 2s}, "get_segments");
        const size_t answered = display.requests("get_segments").size();
        QTest::qWait(500);
        EXPECT_LE(display.requests("get_segments").size(), answered + 1);
        display.misbehave({});

        make_change(tab, {"button_digit_1_top", nullptr});
        EXPECT_TRUE(lit("button_digit_1_top"));
        bench.finish_calls();
        EXPECT_EQ(display.get("get_counter_value"), 0);

        start(1, 10);
        EXPECT_TRUE(bench.wait_for([&] { return lit("button_digit_4_upper_right") && !lit("button_digit_4_top"); }));
        bench.finish_calls();
        const size_t reads = display.requests("get_segments").size();
        QTest::qWait(500);
        EXPECT_LE(display.requests("get_segments").size(), reads + 2) << "still reads";
    }
}
