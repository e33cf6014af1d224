#include <gmock/gmock.h>

#include "tests/support/tab_bench.h"
#include "widgets/plot_area.h"

using testing::AllOf;
using testing::DoubleNear;
using testing::ElementsAre;

using Call = TabBench::Call;
using Point = PlotCurves::Point;

static auto is_point(double x, double y) {
    return AllOf(testing::Field(&Point::x, x), testing::Field(&Point::y, DoubleNear(y, 0.01)));
}

TEST(SoundPressureLevelTab, ShowsTheSpectrumWithSlowlyFallingPeaks) {
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("sound_pressure_level", "abc");
    device.cancel("spectrum"); // the test sends its own
    device.set("get_configuration", {{"fft_size", 2}, {"weighting", 4}});
    device.set("get_decibel", 1200);
    PluginBase *tab = bench.open("abc");
    EXPECT_EQ(bench.next_request(device, "set_spectrum_callback_configuration"), 1);
    bench.finish_calls();
    bench.take_written(device);
    const auto *decibel = tab->findChild<QLabel *>("label_decibel");
    EXPECT_TRUE(TabBench::wait_for([&] { return decibel->text() == "120.0"; }));
    auto *weighting = tab->findChild<QComboBox *>("combo_weighting");
    EXPECT_EQ(weighting->currentText(), "dB(Z)");

    const std::vector<Point> &curve = tab->findChild<Plot *>()->curves().curves()[0].points;
    const auto show = [&](int second_value) {
        std::vector<int> magnitudes(256);
        magnitudes[1] = second_value;
        magnitudes[2] = 1;
        const double level = curve.empty() ? -1 : curve[1].y;
        device.callback("CALLBACK_SPECTRUM", magnitudes);
        TabBench::wait_for([&] { return !curve.empty() && curve[1].y != level; });
        return curve;
    };
    std::vector<Point> points = show(14'142);
    ASSERT_EQ(points.size(), 256);
    EXPECT_THAT(std::vector(points.begin(), points.begin() + 3),
                ElementsAre(is_point(0, 0), is_point(80, 80), is_point(160, 0)));
    EXPECT_THAT(show(0)[1], is_point(80, 78));
    EXPECT_THAT(show(0)[1], is_point(80, 76));
    EXPECT_THAT(show(14'142)[1], is_point(80, 80));

    weighting->setCurrentIndex(0);
    bench.finish_calls();
    EXPECT_THAT(bench.take_written(device),
                ElementsAre(Call("set_configuration", {{"fft_size", 2}, {"weighting", 0}})));
    EXPECT_THAT(show(0)[1], is_point(80, 0)) << "peaks of the previous weighting are dropped";

    show(14'142);
    tab->findChild<QCheckBox *>("check_slow_spectrum_decay")->click();
    EXPECT_THAT(show(1414)[1], is_point(80, 60));

    // The spectrum covers the same frequencies for every FFT size.
    device.callback("CALLBACK_SPECTRUM", std::vector<int>(64, 2));
    EXPECT_TRUE(TabBench::wait_for([&] { return curve.size() == 64; }));
    EXPECT_THAT(curve.back(), is_point(20'160, 3.01));

    tab->stop_plugin();
    bench.finish_calls();
    EXPECT_THAT(bench.take_written(device), ElementsAre(Call("set_spectrum_callback_configuration", 0)));
}
