#include "tests/plugin_system/tab_cases.h"

#include <QAbstractButton>

#include "widgets/pixels.h"
#include "widgets/scribble_widget.h"

namespace {

constexpr int WIDTH = 296, HEIGHT = 128, BLACK = 0, WHITE = 1, RED = 2;

json plane(const std::vector<QPoint> &places) {
    std::vector<bool> pixels(WIDTH * HEIGHT);
    for (const QPoint &place : places)
        pixels[size_t(place.y() * WIDTH + place.x())] = true;
    return pixels;
}

struct EPaper {
    explicit EPaper(int display_type) : display(bench.simulator.plug("e_paper_296x128", "abc")) {
        display.set("get_display_type", display_type);
        display.set("read_black_white", plane({{0, 0}, {1, 0}}));
        display.set("read_color", plane({{1, 0}, {2, 0}}));
        tab = bench.open("abc");
        canvas = tab->findChild<ScribbleWidget *>();
        draw_button = tab->findChild<QWidget *>("button_draw_on_display");
        EXPECT_TRUE(bench.wait_for([this] { return draw_button->isEnabled(); }));
    }

    bool shows(const QColor &color, const json &pixels) {
        return bench.wait_for([&] { return json(find_pixels(canvas->image(), color)) == pixels; });
    }
    void draw(int x, int y) { QTest::mouseClick(canvas, Qt::LeftButton, {}, {2 * x + 1, 2 * y + 1}); }
    QString text(const char *name) { return tab->findChild<QAbstractButton *>(name)->text(); }

    TabBench bench;
    SimulatedDevice &display;
    PluginBase *tab;
    ScribbleWidget *canvas;
    QWidget *draw_button;
};

} // namespace

TEST(EPaper, ShowsItsPictureOnTheCanvasAndGetsTheDrawing) {
    const std::tuple<int, QColor, QString> types[] = {{0, Qt::red, "Red"}, {1, Qt::darkGray, "Grey"}};
    for (const auto &[type, color, name] : types) {
        SCOPED_TRACE(name.toStdString());
        EPaper paper(type);
        EXPECT_TRUE(paper.shows(color, plane({{1, 0}, {2, 0}})));
        EXPECT_TRUE(paper.shows(Qt::white, plane({{0, 0}})));
        EXPECT_EQ(paper.text("button_red"), name);
        EXPECT_EQ(paper.text("button_fill_red"), "Fill " + name);
        EXPECT_EQ(paper.tab->findChild<QComboBox *>("combo_color")->itemText(RED), name);

        paper.draw(5, 5);
        make_change(paper.tab, {"button_red", true});
        paper.draw(WIDTH - 1, HEIGHT - 1);
        make_change(paper.tab, {"button_black", true});
        paper.draw(0, 0);
        make_change(paper.tab, {"button_draw_on_display", nullptr});
        EXPECT_FALSE(paper.draw_button->isEnabled());
        paper.display.wait_for_request("draw");
        EXPECT_EQ(paper.display.get("read_black_white"), plane({{5, 5}}));
        EXPECT_EQ(paper.display.get("read_color"), plane({{1, 0}, {2, 0}, {WIDTH - 1, HEIGHT - 1}}));
        EXPECT_TRUE(paper.bench.wait_for([&] { return paper.draw_button->isEnabled(); }));
    }
}

TEST(EPaper, ShowsFillsAndTextsOnTheCanvas) {
    EPaper paper(0);
    make_change(paper.tab, {"button_fill_white", nullptr});
    EXPECT_FALSE(paper.draw_button->isEnabled()) << "it would draw the old picture";
    EXPECT_TRUE(paper.shows(Qt::white, std::vector<bool>(WIDTH * HEIGHT, true)));
    EXPECT_EQ(paper.bench.next_request(paper.display, "fill_display"), WHITE);

    for (const Change &change : std::vector<Change>{{"spin_position_x", 295},
                                                    {"spin_position_y", 127},
                                                    {"combo_font_size", "24x32"},
                                                    {"combo_color", "Red"},
                                                    {"combo_orientation", "Vertical"},
                                                    {"edit_text", "ÿ"}})
        make_change(paper.tab, change);
    for (int i = 0; i < 2; ++i) {
        make_change(paper.tab, {"button_send", nullptr});
        EXPECT_EQ(paper.bench.next_request(paper.display, "draw_text"), json({{"position_x", 295},
                                                                              {"position_y", 127},
                                                                              {"font", 9},
                                                                              {"color", RED},
                                                                              {"orientation", 1},
                                                                              {"text", "\xFF"}}));
        EXPECT_TRUE(paper.shows(Qt::red, plane({{295, 127}})));
        paper.bench.finish_calls(); // reading back must not change the selected colour
    }
    EXPECT_EQ(paper.display.requests("draw").size(), 0) << "the paper stays as it is";
}

TEST(EPaper, KeepsTheCanvasWhenItCannotBeRead) {
    EPaper paper(1);
    EXPECT_TRUE(paper.shows(Qt::darkGray, plane({{1, 0}, {2, 0}})));
    paper.display.misbehave({.error_code = 3}, "read_black_white_low_level");
    make_change(paper.tab, {"button_fill_black", nullptr});
    EXPECT_TRUE(paper.bench.wait_for([&] { return paper.tab->error_count() == 3; }));
    EXPECT_TRUE(paper.draw_button->isEnabled());
    EXPECT_TRUE(paper.shows(Qt::darkGray, plane({{1, 0}, {2, 0}})));
    EXPECT_EQ(paper.bench.next_request(paper.display, "fill_display"), BLACK);
}
