#include "tests/plugin_system/tab_cases.h"

#include "widgets/pixels.h"
#include "widgets/scribble_widget.h"

namespace {

using Calls = std::vector<TabBench::Call>;

// Returns the calls that show one character per line, beginning with the code first.
Calls character_map(int first, int lines, int position) {
    Calls calls;
    for (int line = 0; line < lines; ++line) {
        const std::string code = std::to_string(first + line);
        const std::string text = std::string(3 - code.size(), ' ') + code + ": " + char(first + line);
        calls.push_back({"write_line", {{"line", line}, {"position", position}, {"text", text}}});
    }
    return calls;
}

json window(int column_to, int row_to) {
    return {{"column_from", 0}, {"column_to", column_to}, {"row_from", 0}, {"row_to", row_to}};
}

json settings(int contrast, bool invert) {
    return {{"contrast", contrast}, {"invert", invert}};
}

json drawn_settings(int contrast, bool invert) {
    return {{"contrast", contrast}, {"invert", invert}, {"automatic_draw", true}};
}

json lcd_settings(int contrast, int backlight, bool invert) {
    return {{"contrast", contrast}, {"backlight", backlight}, {"invert", invert}, {"automatic_draw", true}};
}

const TabCase CASES[] = {
    {"oled_128x64",
     {{"get_display_configuration", {100, true}}},
     {"Invert Pixels"},
     {{"set_display_configuration", settings(100, false)}, {"set_display_configuration", settings(100, true)}},
     {{"combo_line", "7"},
      {"combo_pos", "25"},
      {"edit_text", "a"},
      {"button_send", nullptr, {{"write_line", {{"line", 7}, {"position", 25}, {"text", "a"}}}}},
      {"spin_draw_character_map", 255, character_map(248, 8, 8)},
      {"slider_draw_character_map", 1, character_map(1, 8, 8)},
      {"button_clear_display", nullptr, {{"new_window", window(127, 7)}, {"clear_display", nullptr}}},
      {"slider_contrast", 255, {{"set_display_configuration", settings(255, true)}}},
      {"check_invert_pixels", false, {{"set_display_configuration", settings(255, false)}}}}},
    {"oled_64x48",
     {{"get_display_configuration", {0, true}}},
     {},
     {{"set_display_configuration", settings(0, true)}},
     {{"combo_line", "5"},
      {"combo_pos", "12"},
      {"button_send", nullptr, {{"write_line", {{"line", 5}, {"position", 12}, {"text", ""}}}}},
      {"spin_draw_character_map", 255, character_map(250, 6, 3)},
      {"button_clear_display", nullptr, {{"new_window", window(63, 5)}, {"clear_display", nullptr}}}}},
    {"oled_128x64_v2",
     {{"get_display_configuration", {77, false, false}}},
     {"77"},
     {{"set_display_configuration", drawn_settings(77, false)}},
     {{"combo_pos", "21"},
      {"button_send", nullptr, {{"write_line", {{"line", 0}, {"position", 21}, {"text", ""}}}}},
      {"spin_draw_character_map", 60, character_map(60, 8, 8)},
      {"button_clear_display", nullptr, {{"clear_display", nullptr}}},
      {"check_invert_pixels", true, {{"set_display_configuration", drawn_settings(77, true)}}}}},
    {"lcd_128x64",
     {{"get_display_configuration", {33, 44, true, false}}},
     {"44"},
     {{"set_display_configuration", lcd_settings(33, 0, false)},
      {"set_display_configuration", lcd_settings(33, 44, false)},
      {"set_display_configuration", lcd_settings(33, 44, true)}},
     {{"spin_draw_character_map", 250, character_map(248, 8, 8)},
      {"slider_backlight", 100, {{"set_display_configuration", lcd_settings(33, 100, true)}}}}},
};

// Draws a single pixel with the mouse.
void draw(ScribbleWidget *canvas, int x, int y) {
    const int scale = canvas->width() / canvas->image().width();
    QTest::mouseClick(canvas, Qt::LeftButton, {}, {x * scale + 2, y * scale + 2});
}

json pixels_at(const std::vector<std::pair<size_t, size_t>> &places) {
    std::vector<bool> pixels(128 * 64);
    for (const auto &[x, y] : places)
        pixels[y * 128 + x] = true;
    return pixels;
}

json shown_pixels(ScribbleWidget *canvas) {
    return find_pixels(canvas->image(), Qt::white);
}

} // namespace

INSTANTIATE_TEST_SUITE_P(Displays, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST(Displays, GetTheirPictureInBlocksOfTheWholeScreen) {
    const struct {
        std::string kind;
        json window;
        size_t blocks;
    } cases[] = {{"oled_128x64", window(127, 7), 16}, {"oled_64x48", window(63, 5), 6}};
    for (const auto &[kind, window, blocks] : cases) {
        SCOPED_TRACE(kind);
        TabBench bench;
        SimulatedDevice &display = bench.simulator.plug(kind, "abc");
        PluginBase *tab = bench.open("abc");
        auto *canvas = tab->findChild<ScribbleWidget *>();
        bench.finish_calls();
        bench.take_written(display);
        draw(canvas, 0, 0);
        draw(canvas, canvas->image().width() - 1, canvas->image().height() - 1);
        make_change(tab, {"button_draw_on_display", nullptr});
        bench.finish_calls();

        Calls expected(1 + blocks, {"write", std::vector<int>(64)});
        expected.front() = {"new_window", window};
        expected[1].second[0] = 1;
        expected.back().second[63] = 128;
        EXPECT_EQ(bench.take_written(display), expected);

        make_change(tab, {"button_clear_image", nullptr});
        EXPECT_EQ(find_pixels(canvas->image(), Qt::black), std::vector<bool>(blocks * 64 * 8, true));
    }
}

TEST(Displays, ShowTheirPictureOnTheCanvasAndGetTheDrawing) {
    const std::pair<std::string, QColor> kinds[] = {{"oled_128x64_v2", Qt::white}, {"lcd_128x64", Qt::black}};
    for (const auto &[kind, color] : kinds) {
        SCOPED_TRACE(kind);
        TabBench bench;
        SimulatedDevice &display = bench.simulator.plug(kind, "abc");
        display.set("read_pixels", pixels_at({{100, 63}}));
        PluginBase *tab = bench.open("abc");
        auto *canvas = tab->findChild<ScribbleWidget *>();
        EXPECT_TRUE(bench.wait_for(
            [&, color = color] { return json(find_pixels(canvas->image(), color)) == pixels_at({{100, 63}}); }));

        draw(canvas, 127, 0);
        make_change(tab, {"button_draw_on_display", nullptr});
        bench.finish_calls();
        EXPECT_EQ(display.get("read_pixels"), pixels_at({{100, 63}, {127, 0}}));
    }
}

TEST(Displays, ShowTheirTextOnTheCanvasWhenTheTabIsOpenedAgain) {
    TabBench bench;
    SimulatedDevice &display = bench.simulator.plug("oled_128x64_v2", "abc");
    display.set("read_pixels", pixels_at({{100, 63}}));
    PluginBase *tab = bench.open("abc");
    auto *canvas = tab->findChild<ScribbleWidget *>();
    EXPECT_TRUE(bench.wait_for([&] { return shown_pixels(canvas) == pixels_at({{100, 63}}); }));

    make_change(tab, {"button_clear_display", nullptr});
    make_change(tab, {"edit_text", "A"});
    make_change(tab, {"button_send", nullptr});
    bench.finish_calls();
    const json text = display.get("read_pixels");
    EXPECT_EQ(std::count(text.begin(), text.end(), true), 10);
    EXPECT_NE(shown_pixels(canvas), text);
    tab->stop_plugin();
    tab->start_plugin();
    EXPECT_TRUE(bench.wait_for([&] { return shown_pixels(canvas) == text; }));

    // A picture that can't be read leaves the canvas as it is.
    tab->stop_plugin();
    display.misbehave({.error_code = 3}, "read_pixels_low_level");
    display.set("read_pixels", pixels_at({}));
    tab->start_plugin();
    EXPECT_TRUE(bench.wait_for([&] { return tab->error_count() == 1; }));
    EXPECT_EQ(shown_pixels(canvas), text);
}

TEST(Displays, WriteOnlyTheLastCharacterMapOfADraggedSlider) {
    TabBench bench;
    SimulatedDevice &display = bench.simulator.plug("oled_128x64_v2", "abc");
    PluginBase *tab = bench.open("abc");
    bench.finish_calls();
    bench.take_written(display);
    display.misbehave({.delay = 20ms}, "write_line");
    for (int first = 2; first <= 100; ++first)
        make_change(tab, {"slider_draw_character_map", first});
    make_change(tab, {"button_clear_display", nullptr});
    bench.finish_calls();
    Calls written = bench.take_written(display);
    EXPECT_LT(written.size(), 2 * 8u + 1);
    EXPECT_EQ(written.back().first, "clear_display");
    written.pop_back();
    written.erase(written.begin(), written.end() - std::min<ptrdiff_t>(8, ssize(written)));
    EXPECT_EQ(written, character_map(100, 8, 8));
}

TEST(Displays, WriteTheRestOfACharacterMapAfterALostAnswer) {
    // The first tab counts the failure, the second one reports it.
    for (const auto &[kind, errors] : {std::pair("oled_128x64_v2", 1), {"lcd_128x64", 0}}) {
        SCOPED_TRACE(kind);
        TabBench bench;
        SimulatedDevice &display = bench.simulator.plug(kind, "abc");
        PluginBase *tab = bench.open("abc");
        bench.finish_calls();
        bench.take_written(display);
        display.misbehave({.error_code = 3, .requests = 1}, "write_line");
        make_change(tab, {"spin_draw_character_map", 60});
        bench.finish_calls();
        EXPECT_EQ(bench.take_written(display), character_map(60, 8, 8));
        EXPECT_EQ(tab->error_count(), errors);
    }
}

TEST(Displays, CantBeDrawnOnBeforeTheirPictureIsRead) {
    TabBench bench;
    SimulatedDevice &display = bench.simulator.plug("lcd_128x64", "abc");
    display.misbehave({.delay = 200ms, .requests = 1}, "read_pixels_low_level");
    PluginBase *tab = bench.open("abc");
    auto *canvas = tab->findChild<ScribbleWidget *>();
    const auto *draw_button = tab->findChild<QPushButton *>("button_draw_on_display");
    EXPECT_FALSE(canvas->isEnabled() || draw_button->isEnabled());
    EXPECT_TRUE(bench.wait_for([&] { return canvas->isEnabled() && draw_button->isEnabled(); }));

    tab->stop_plugin();
    display.misbehave({.delay = 100ms, .error_code = 3}, "read_pixels_low_level");
    tab->start_plugin();
    EXPECT_TRUE(bench.wait_for([&] { return !canvas->isEnabled() && !draw_button->isEnabled(); }));
    EXPECT_TRUE(bench.wait_for([&] { return canvas->isEnabled() && draw_button->isEnabled(); }));
}

TEST(Displays, RetryLostPartsOfTheirPicture) {
    for (const char *kind : {"oled_128x64_v2", "lcd_128x64"}) {
        SCOPED_TRACE(kind);
        TabBench bench;
        SimulatedDevice &display = bench.simulator.plug(kind, "abc");
        display.set("read_pixels", pixels_at({{100, 63}}));
        display.misbehave({.error_code = 3, .requests = 2}, "read_pixels_low_level");
        PluginBase *tab = bench.open("abc");
        auto *canvas = tab->findChild<ScribbleWidget *>();
        EXPECT_TRUE(bench.wait_for([&] { return canvas->isEnabled(); }));
        EXPECT_EQ(json(find_pixels(canvas->image(), canvas->foreground_color())), pixels_at({{100, 63}}));
        EXPECT_EQ(tab->error_count(), 2);

        tab->stop_plugin();
        display.answer("read_pixels_low_level", [] { return json{0, 0, json::array()}; });
        const size_t asked = display.requests("read_pixels_low_level").size();
        tab->start_plugin();
        EXPECT_TRUE(bench.wait_for([&] { return tab->error_count() == 5; }));
        EXPECT_TRUE(canvas->isEnabled());
        bench.finish_calls();
        EXPECT_EQ(display.requests("read_pixels_low_level").size(), asked + 3) << "a display without pixels";
    }
}

TEST(Displays, ConfirmTheirTextWhileTheTabRuns) {
    TabBench bench;
    SimulatedDevice &display = bench.simulator.plug("oled_128x64_v2", "abc");
    PluginBase *tab = bench.open("abc");
    bench.next_request(display, "read_pixels_low_level");
    for (const bool running : {true, false}) {
        make_change(tab, {"button_send", nullptr});
        bench.finish_calls();
        EXPECT_EQ(display.wait_for_request("write_line").response_expected, running);
        tab->stop_plugin();
    }
}

TEST(Displays, ShowWhereTheyAreTouched) {
    TabBench bench;
    SimulatedDevice &display = bench.simulator.plug("lcd_128x64", "abc");
    const auto touch = [&](int pressure, int age) { display.set("get_touch_position", {pressure, 10, 20, age}); };
    const auto swipe = [&](int gesture, int pressure, int age) {
        display.set("get_touch_gesture", {gesture, 100, pressure, 0, 0, 0, 0, age});
    };
    touch(0, 250);
    swipe(0, 0, 1000);
    PluginBase *tab = bench.open("abc");
    auto *canvas = tab->findChild<ScribbleWidget *>();
    // Coordinates are relative to the enlarged picture, without its outline.
    const auto color_at = [&](const QImage &shown, int x, int y) { return shown.pixelColor(x + 1, y + 1); };

    const auto circles = [&] {
        const QImage shown = canvas->grab().toImage();
        std::vector<int> diameters;
        for (int x = 50; x < 100; ++x) {
            if (color_at(shown, x, 100) == Qt::red)
                diameters.push_back(2 * (x - 50));
        }
        return diameters;
    };
    const std::tuple<int, int, std::vector<int>> touches[] = {
        {100, 0, {30}}, {150, 249, {20, 30}}, {175, 0, {20, 30}}, {176, 0, {10, 20, 30}}, {200, 250, {}}};
    for (const auto &[pressure, age, diameters] : touches) {
        touch(pressure, age);
        EXPECT_TRUE(bench.wait_for([&] { return circles() == diameters; })) << pressure;
    }

    // Samples the middle and the edge of the shape's right end, then of its lower end. Only flat ends fill their edge.
    const auto ends = [&] {
        const QImage shown = canvas->grab().toImage();
        std::vector<bool> filled;
        for (const QPoint &place : {QPoint(90, 30), QPoint(90, 23), QPoint(30, 90), QPoint(23, 90)})
            filled.push_back(color_at(shown, place.x(), place.y()) == Qt::green);
        return filled;
    };
    const std::vector<bool> gestures[] = {{true, false, false, false},
                                          {true, true, false, false},
                                          {false, false, true, false},
                                          {false, false, true, true},
                                          {false, false, false, false}};
    for (int gesture = 0; gesture < 5; ++gesture) {
        swipe(gesture, 0, 999);
        EXPECT_TRUE(bench.wait_for([&] { return ends() == gestures[gesture]; })) << gesture;
    }

    const auto outline_width = [&] {
        const QImage shown = canvas->grab().toImage();
        int width = 0;
        for (int x = 0; x < 50; ++x)
            width += color_at(shown, x, 30) == Qt::darkGreen;
        return width;
    };
    for (const auto &[pressure, width] : {std::pair(100, 1), {101, 2}, {176, 3}}) {
        swipe(0, pressure, 0);
        EXPECT_TRUE(bench.wait_for([&, width = width] { return outline_width() == width; })) << pressure;
    }

    tab->stop_plugin();
    bench.finish_calls();
    const size_t asked = display.requests().size();
    QTest::qWait(100);
    EXPECT_LE(display.requests().size(), asked + 3) << "nothing is polled once the tab is left";
}
