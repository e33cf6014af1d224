#include "tests/plugin_system/tab_cases.h"

#include <QColorDialog>

#include "widgets/scribble_widget.h"

namespace {

const TabCase CASES[] = {
    {"rgb_led_matrix",
     {{"get_supply_voltage", 5000}},
     {"5.0V", "#ff0000"},
     {{"set_frame_duration", 100}},
     {{"spin_frame_duration_ms", 32768, {{"set_frame_duration", 32768}}}}},
};

// The tab of a matrix that starts a new frame only in start_frame().
class RGBLEDMatrix : public testing::Test {
protected:
    void click(const std::string &button) { make_change(tab, {button, nullptr}); }
    void draw(int x, int y, Qt::MouseButton button) { QTest::mouseClick(canvas, button, {}, {x * 35 + 2, y * 35 + 2}); }

    // The colours of the lit LEDs, by index.
    using Lights = std::map<int, QString>;
    Lights next_frame() {
        std::vector<json> planes;
        for (const char *setter : {"set_red", "set_green", "set_blue"})
            planes.push_back(bench.next_request(matrix, setter).value());
        bench.finish_calls();
        Lights lights;
        for (size_t i = 0; i < 64; ++i) {
            const QColor color(planes[0][i].get<int>(), planes[1][i].get<int>(), planes[2][i].get<int>());
            if (color != Qt::black)
                lights[int(i)] = color.name();
        }
        return lights;
    }
    Lights start_frame() {
        matrix.callback("CALLBACK_FRAME_STARTED", 1);
        return next_frame();
    }

    PluginBase *open() {
        matrix.on_change("get_frame_duration", [] {}); // otherwise, setting it would start simulated frames
        return bench.open("abc");
    }

    TabBench bench;
    SimulatedDevice &matrix = bench.simulator.plug("rgb_led_matrix", "abc");
    PluginBase *tab = open();
    ScribbleWidget *canvas = tab->findChild<ScribbleWidget *>();
};

} // namespace

INSTANTIATE_TEST_SUITE_P(RGBLEDMatrices, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST_F(RGBLEDMatrix, ShowsTheDrawing) {
    draw(2, 0, Qt::LeftButton);
    bench.finish_calls();
    EXPECT_TRUE(matrix.requests("set_red").empty()) << "a drawing waits for the next frame";
    EXPECT_EQ(start_frame(), Lights({{2, "#ff0000"}}));

    click("button_color");
    auto *dialog = tab->findChild<QColorDialog *>();
    ASSERT_TRUE(dialog);
    dialog->setCurrentColor("#010203");
    dialog->accept();
    expect_shown(tab, {"#010203"});
    draw(7, 7, Qt::LeftButton);
    draw(2, 0, Qt::RightButton);
    EXPECT_EQ(start_frame(), Lights({{63, "#010203"}}));

    click("button_show_color");
    const Lights lights = start_frame();
    EXPECT_EQ(lights.size(), 64u);
    EXPECT_EQ(lights.at(0), "#010203");
    click("button_clear");
    EXPECT_EQ(start_frame(), Lights());
}

TEST_F(RGBLEDMatrix, MovesADotInAZigzag) {
    make_change(tab, {"spin_speed", 9});
    click("button_show_moving_color_dot");
    EXPECT_EQ(next_frame(), Lights({{0, "#ff0000"}}));
    EXPECT_EQ(start_frame(), Lights({{14, "#ff0000"}}));
    EXPECT_EQ(canvas->image().pixelColor(6, 1), Qt::red);
}

TEST_F(RGBLEDMatrix, MovesARainbowThatTheCanvasShowsBrighter) {
    make_change(tab, {"spin_speed", 100});
    click("button_show_moving_color_gradient");
    const Lights lights = next_frame();
    EXPECT_EQ(lights.at(0), QColor(30, 51, 0).name());
    EXPECT_EQ(lights.at(63), QColor(25, 51, 0).name());
    EXPECT_EQ(canvas->image().pixelColor(0, 0), QColor(120, 204, 0));
    click("button_show_drawing");
    EXPECT_EQ(start_frame().at(0), QColor(120, 204, 0).name());
}

TEST(RGBLEDMatrixFrames, ContinueWhileTheTabRuns) {
    TabBench bench;
    SimulatedDevice &matrix = bench.simulator.plug("rgb_led_matrix", "abc");
    PluginBase *tab = bench.open("abc");
    make_change(tab, {"button_show_drawing", nullptr});
    for (int frame = 0; frame < 3; ++frame)
        EXPECT_TRUE(bench.next_request(matrix, "set_blue"));
    tab->stop_plugin();
    bench.finish_calls();
    EXPECT_EQ(matrix.get("get_frame_duration"), 0);
    tab->start_plugin();
    EXPECT_TRUE(bench.wait_for([&] { return matrix.get("get_frame_duration") == 100; }));
    EXPECT_TRUE(bench.next_request(matrix, "set_blue"));
}
