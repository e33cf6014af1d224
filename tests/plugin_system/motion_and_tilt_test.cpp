#include "tests/plugin_system/tab_cases.h"

#include "bindings/quorblet_motion_detector_v2.h"
#include "bindings/quorblet_tilt.h"
#include "widgets/color_frame.h"

using Call = TabBench::Call;

namespace {

Call lit(int top_left, int top_right, int bottom) {
    return {"set_indicator", {{"top_left", top_left}, {"top_right", top_right}, {"bottom", bottom}}};
}

struct MotionDetectorV2 : testing::Test {
    void set(const char *spin, int value) { tab->findChild<QSpinBox *>(spin)->setValue(value); }
    int get(const char *spin) { return tab->findChild<QSpinBox *>(spin)->value(); }

    // Waits until changes that the tab gathers have been written, and returns all calls since the last time.
    std::vector<Call> take_written() {
        QTest::qWait(100);
        bench.finish_calls();
        return bench.take_written(device);
    }

    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug<QuorbletMotionDetectorV2>("abc");
    PluginBase *tab = nullptr;
};

} // namespace

TEST(MotionDetector, ShowsMotionAlsoWhileTheTabIsStopped) {
    const QString detected = "<font color='red'>Motion Detected</font>", not_detected = "No Motion Detected";
    for (const std::string kind : {"motion_detector", "motion_detector_v2"}) {
        TabBench bench;
        SimulatedDevice &device = bench.simulator.plug(kind, "abc");
        device.set("get_motion_detected", 1);
        PluginBase *tab = bench.open("abc");
        expect_shown(tab, {detected});
        tab->stop_plugin();
        bench.finish_calls();
        device.set("get_motion_detected", 0);
        expect_shown(tab, {not_detected});
        device.set("get_motion_detected", 1);
        expect_shown(tab, {detected});
    }
}

TEST(MotionDetector, DropsAnAnswerThatIsOlderThanAReport) {
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("motion_detector", "abc");
    device.misbehave({.delay = 100ms}, "get_motion_detected");
    PluginBase *tab = bench.open("abc");
    device.wait_for_request("get_motion_detected");
    device.set("get_motion_detected", 1); // reported before the answer arrives
    bench.finish_calls();
    expect_shown(tab, {"<font color='red'>Motion Detected</font>"});
}

TEST_F(MotionDetectorV2, WritesEachChangeOnce) {
    device.set("get_indicator", {30, 60, 0});
    device.set("get_sensitivity", 80);
    tab = bench.open("abc");
    ASSERT_TRUE(bench.wait_for([&] { return get("spin_sensitivity") == 80; }));
    EXPECT_EQ(get("spin_led_top_right"), 60);
    EXPECT_EQ(get("spin_all_leds"), 30);
    EXPECT_THAT(take_written(), testing::ElementsAre(lit(30, 60, 0), Call("set_sensitivity", 80)));

    set("spin_all_leds", 128);
    EXPECT_EQ(get("spin_led_bottom"), 128);
    EXPECT_THAT(take_written(), testing::ElementsAre(lit(128, 128, 128)));

    make_change(tab, {"button_top_left", nullptr});
    EXPECT_EQ(get("spin_all_leds"), 85);
    EXPECT_THAT(take_written(), testing::ElementsAre(lit(255, 0, 0)));
    const auto swatches = tab->findChildren<ColorFrame *>();
    EXPECT_EQ(swatches[0]->color(), QColor(0, 0, 255));
    EXPECT_EQ(swatches[1]->color(), QColor(0, 0, 0));

    set("spin_sensitivity", 3);
    EXPECT_THAT(take_written(), testing::ElementsAre(Call("set_sensitivity", 3)));
}

TEST_F(MotionDetectorV2, TakesTheNumberThatIsTypedForAllLEDs) {
    device.set("get_indicator", {255, 0, 0});
    tab = bench.open("abc");
    ASSERT_TRUE(bench.wait_for([&] { return get("spin_all_leds") == 85; }));
    take_written();
    auto *all = tab->findChild<QSpinBox *>("spin_all_leds");
    all->selectAll();
    QTest::keyClicks(all, "128");
    EXPECT_EQ(all->value(), 128);
    EXPECT_EQ(take_written().back(), lit(128, 128, 128));
}

TEST_F(MotionDetectorV2, ADraggedSliderWritesAtIntervals) {
    tab = bench.open("abc");
    ASSERT_TRUE(bench.wait_for([&] { return tab->findChild<QSpinBox *>("spin_led_top_left")->isEnabled(); }));
    take_written();
    QElapsedTimer time;
    time.start();
    for (int value = 1; value <= 200; ++value) {
        set("spin_led_top_left", value);
        QTest::qWait(1);
    }
    const auto longest = size_t(time.elapsed() / 40 + 2); // at most one per 40 ms, plus the first and the last
    const std::vector<Call> written = take_written();
    EXPECT_GT(written.size(), 1u);
    EXPECT_LE(written.size(), longest);
    EXPECT_EQ(written.back(), lit(200, 0, 0));
}

TEST(Tilt, ShowsTheSwitch) {
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug<QuorbletTilt>("abc");
    device.set("get_tilt_state", 1);
    const PluginBase *tab = bench.open("abc");
    const auto *picture = tab->findChild<QLabel *>("label_picture");
    expect_shown(tab, {"Open"});
    const QImage open = picture->pixmap(Qt::ReturnByValue).toImage();
    EXPECT_FALSE(open.isNull());
    device.set("get_tilt_state", 2);
    expect_shown(tab, {"Closed Vibrating"});
    EXPECT_NE(picture->pixmap(Qt::ReturnByValue).toImage(), open);

    const size_t before = device.requests("get_tilt_state").size();
    device.set("get_tilt_state", 3);
    ASSERT_TRUE(bench.wait_for([&] { return device.requests("get_tilt_state").size() > before + 3; }));
    expect_shown(tab, {"Closed Vibrating"});
}
