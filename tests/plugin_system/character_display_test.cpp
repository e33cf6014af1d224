#include "tests/plugin_system/tab_cases.h"

#include "widgets/scribble_widget.h"

namespace {

using Call = TabBench::Call;

json config(bool cursor, bool blinking) {
    return {{"cursor", cursor}, {"blinking", blinking}};
}

Call line(int line, int position, const std::string &text) {
    return {"write_line", {{"line", line}, {"position", position}, {"text", text}}};
}

Call character(int index, const std::array<int, 8> &rows) {
    return {"set_custom_character", {{"index", index}, {"character", rows}}};
}

const Change SHOW_ALL = {
    "button_show_all_custom_characters_on_lcd",
    nullptr,
    {{"clear_display", nullptr}, line(0, 0, "0:\x08 1:\x09 2:\x0A 3:\x0B"), line(1, 0, "4:\x0C 5:\x0D 6:\x0E 7:\x0F")}};

const TabCase CASES[] = {
    {"lcd_16x2",
     {{"is_backlight_on", true}, {"get_config", {true, false}}},
     {"Backlight Off", "Cursor Off", "Blink On", "Button 0: Released,", "Button 2: Released"},
     {},
     {{"combo_line", "1"},
      {"combo_position", "15"},
      {"edit_text", R"(\0\1\2\3\4\5\6\7)"},
      {"button_send_text", nullptr, {line(1, 15, "\x08\x09\x0A\x0B\x0C\x0D\x0E\x0F")}},
      {"edit_text", "ä\\8"},
      {"button_send_text", nullptr, {line(1, 15, "\xE1\xA4\x38")}},
      {"button_clear_display", nullptr, {{"clear_display", nullptr}}},
      {"button_backlight", nullptr, {{"backlight_off", nullptr}}, {"Backlight On"}},
      {"button_backlight", nullptr, {{"backlight_on", nullptr}}, {"Backlight Off"}},
      {"button_blink", nullptr, {{"set_config", config(true, true)}}, {"Blink Off"}},
      {"button_cursor", nullptr, {{"set_config", config(false, true)}}, {"Cursor On"}},
      SHOW_ALL}},
    {"lcd_16x2",
     {},
     {},
     {},
     {{"edit_text", "\\7"}, {"button_send_text", nullptr, {line(0, 0, "\xA4\x37")}}},
     {2, 0, 0}},
    {"lcd_20x4",
     {{"is_backlight_on", false}, {"get_config", {false, true}}},
     {"Backlight On", "Cursor On", "Blink Off", "Button 2: Released,"},
     {},
     {{"combo_line", "3"}, {"combo_position", "19"}, {"button_send_text", nullptr, {line(3, 19, "")}}, SHOW_ALL}},
};

} // namespace

INSTANTIATE_TEST_SUITE_P(CharacterDisplays, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST(CharacterDisplays, KeepTheCharactersThatTheUserDraws) {
    TabBench bench;
    SimulatedDevice &display = bench.simulator.plug("lcd_16x2", "abc");
    display.set("get_custom_character", {255, 0, 0, 0, 0, 0, 0, 0}, 0);
    display.set("get_custom_character", {1, 2, 4, 8, 16, 32, 64, 128}, 5);
    PluginBase *tab = bench.open("abc");
    auto *canvas = tab->findChild<ScribbleWidget *>();
    bench.finish_calls();

    const Change save = {"button_save_character", nullptr};
    make_change(tab, save);
    make_change(tab, {"combo_index", "5"});
    bench.finish_calls();
    make_change(tab, save);
    for (int row = 0; row < 8; ++row)
        QTest::mouseClick(canvas, Qt::LeftButton, {}, {10, 10 + 25 * row});
    QTest::mouseClick(canvas, Qt::RightButton, {}, {110, 10});
    make_change(tab, save);
    bench.finish_calls();
    EXPECT_EQ(bench.take_written(display), (std::vector<Call>{character(0, {31}), character(5, {1, 2, 4, 8, 16}),
                                                              character(5, {16, 18, 20, 24, 16, 16, 16, 16})}));
}

TEST(CharacterDisplays, SaveNoCharacterBeforeItWasRead) {
    TabBench bench;
    SimulatedDevice &display = bench.simulator.plug("lcd_20x4", "abc");
    display.set("get_custom_character", {31, 0, 0, 0, 0, 0, 0, 0}, 0);
    display.set("get_custom_character", {0, 31, 0, 0, 0, 0, 0, 0}, 1);
    display.set("get_custom_character", {0, 0, 31, 0, 0, 0, 0, 0}, 2);
    PluginBase *tab = bench.open("abc");
    auto *save = tab->findChild<QPushButton *>("button_save_character");
    const auto is_known = [save] { return save->isEnabled(); };
    ASSERT_TRUE(bench.wait_for(is_known));

    // The first answer is late, the second one is lost.
    display.misbehave({.delay = 100ms, .requests = 1}, "get_custom_character");
    make_change(tab, {"combo_index", "1"});
    EXPECT_FALSE(is_known());
    save->click();
    ASSERT_TRUE(bench.wait_for([&] { return display.requests("get_custom_character").back().values == 1; }));
    display.misbehave({.error_code = 3, .requests = 1}, "get_custom_character");
    make_change(tab, {"combo_index", "2"});
    bench.finish_calls();
    EXPECT_FALSE(is_known() || tab->findChild<ScribbleWidget *>()->isEnabled());
    save->click();
    EXPECT_TRUE(bench.wait_for(is_known)) << "the read is retried";
    save->click();
    bench.finish_calls();
    EXPECT_EQ(bench.take_written(display), std::vector<Call>{character(2, {0, 0, 31})});
}

TEST(CharacterDisplays, ShowWhichButtonsArePressed) {
    const struct {
        std::string kind;
        std::array<uint8_t, 3> hardware;
        int buttons;
        QString name, url_part;
    } cases[] = {{"lcd_16x2", {1, 2, 0}, 3, "LCD 16x2 Quorblet", "lcd_16x2"},
                 {"lcd_20x4", {1, 1, 0}, 3, "LCD 20x4 Quorblet 1.1", "lcd_20x4_v11"},
                 {"lcd_20x4", {1, 2, 0}, 4, "LCD 20x4 Quorblet 1.2", "lcd_20x4_v12"}};
    for (const auto &[kind, hardware, buttons, name, url_part] : cases) {
        SCOPED_TRACE(url_part.toStdString());
        TabBench bench;
        SimulatedDevice &display = bench.simulator.plug(kind, "abc", {.hardware = hardware});
        PluginBase *tab = bench.open("abc");
        EXPECT_EQ(tab->name(), name);
        EXPECT_EQ(tab->device_info()->url_part, url_part);
        EXPECT_EQ(tab->findChildren<QLabel *>(QRegularExpression("label_button_.")).size(), buttons);

        display.callback("CALLBACK_BUTTON_PRESSED", buttons); // a button that the tab doesn't know
        display.set("is_button_pressed", true, 2);
        expect_shown(tab, {"Button 0: Released,", kind == "lcd_16x2" ? "Button 2: Pressed" : "Button 2: Pressed,"});
        display.set("is_button_pressed", false, 2);
        expect_shown(tab, {kind == "lcd_16x2" ? "Button 2: Released" : "Button 2: Released,"});
    }
}

TEST(CharacterDisplays, CanBeSwitchedBeforeTheirStateIsRead) {
    TabBench bench;
    SimulatedDevice &display = bench.simulator.plug("lcd_20x4", "abc");
    display.set("is_backlight_on", true);
    display.misbehave({.delay = 300ms}, "is_backlight_on");
    PluginBase *tab = bench.open("abc");
    expect_shown(tab, {"Querying backlight status...", "Querying cursor status...", "Querying blink status..."});
    make_change(tab, {"button_backlight", nullptr});
    make_change(tab, {"button_cursor", nullptr});
    bench.finish_calls();
    EXPECT_EQ(bench.take_written(display),
              (std::vector<Call>{{"backlight_off", nullptr}, {"set_config", config(true, false)}}));
    bench.finish_calls();
    expect_shown(tab, {"Backlight On", "Cursor Off", "Blink On"}); // as it is now, not as it was when the tab opened
}

TEST(CharacterDisplays, RetryALostReadOfTheirState) {
    TabBench bench;
    SimulatedDevice &display = bench.simulator.plug("lcd_20x4", "abc");
    display.misbehave({.error_code = 3, .requests = 1}, "get_config");
    expect_shown(bench.open("abc"), {"Cursor On", "Blink On"});
}
