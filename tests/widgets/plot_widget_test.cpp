#include "widgets/plot_widget.h"

#include <cmath>
#include <limits>

#include <gmock/gmock.h>

#include <QPushButton>
#include <QScreen>
#include <QToolButton>
#include <QtTest>

#include "core/numbers.h"
#include "tests/support/soon.h"
#include "widgets/plot_area.h"

using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

// A plot with a simulated clock: run() advances it by 100 ms per tick.
class PlotWidgetTest : public testing::Test {
protected:
    CurveValueWrapper x, y;
    CurveValueWrapper::Clock::time_point now = CurveValueWrapper::Clock::now();

    void run(PlotWidget &plot, int ticks, const std::function<void()> &each_tick = [] {}) {
        for (int i = 0; i < ticks; ++i) {
            each_tick();
            plot.sample(now += 100ms);
        }
    }

    static const std::vector<PlotCurves::Point> &points(const PlotWidget &plot, size_t curve = 0) {
        return plot.plot()->curves().curves()[curve].points;
    }

    static QString key_text(const PlotWidget &plot, size_t curve = 0) {
        return plot.get_key_item(curve)->property("text").toString();
    }

    static QImage on_screen(const QWidget &widget) {
        QCoreApplication::processEvents();
        return widget.screen()->grabWindow(widget.winId()).toImage().convertToFormat(QImage::Format_RGB32);
    }

    static int largest_difference(const QImage &a, const QImage &b) {
        int largest = a.size() == b.size() ? 0 : 255;
        for (qsizetype i = 0; i < a.sizeInBytes() && largest < 255; ++i)
            largest = std::max(largest, std::abs(a.constBits()[i] - b.constBits()[i]));
        return largest;
    }
};

} // namespace

TEST_F(PlotWidgetTest, PlacesValuesAtTheTimeOfTheirArrival) {
    PlotWidget plot("Value", {{"Value", Qt::red, &x}});
    x.set_value(1, now); // ignored: the plot isn't running yet
    plot.set_stop(false);
    run(plot, 11);
    x.set_value(2, now + 20ms);
    x.set_value(3, now + 70ms);
    run(plot, 1);
    ASSERT_EQ(points(plot).size(), 2u);
    EXPECT_NEAR(points(plot)[0].x, 1.02, 1e-9);
    EXPECT_NEAR(points(plot)[1].x, 1.07, 1e-9);
    EXPECT_EQ(points(plot)[1].y, 3);
}

TEST_F(PlotWidgetTest, ContinuesASingleValueAsAFlatLine) {
    PlotWidget plot("Value", {{"Value", Qt::red, &x}});
    plot.set_stop(false);
    x.set_value(7, now); // even before the first tick
    run(plot, 31);
    ASSERT_FALSE(points(plot).empty());
    EXPECT_NEAR(points(plot).back().x, 2.5, 0.11);
    EXPECT_EQ(points(plot).back().y, 7);
}

TEST_F(PlotWidgetTest, RunsOnItsOwnTimer) {
    PlotWidget plot("Value", {{"Value", Qt::red, &x}}, {.update_interval = 0.01});
    plot.set_stop(false);
    EXPECT_TRUE(soon([&] {
        x.set_value(7);
        return points(plot).size() > 2;
    }));
}

TEST_F(PlotWidgetTest, XNeverDecreasesAfterABusyPeriod) {
    PlotWidget plot("Value", {{"Value", Qt::red, &x}});
    plot.set_stop(false);
    run(plot, 50, [&] { x.set_value(1, now + 50ms); });
    x.set_value(2, now);
    now += 3s; // simulates a blocked event loop
    run(plot, 5, [&] { x.set_value(3, now); });
    EXPECT_TRUE(std::ranges::is_sorted(points(plot), {}, &PlotCurves::Point::x));
    EXPECT_EQ(points(plot).back().y, 3);
}

TEST_F(PlotWidgetTest, APauseLeavesAGap) {
    PlotWidget plot("Value", {{"Value", Qt::red, &x}});
    const auto each_tick = [&] { x.set_value(1, now + 50ms); };
    plot.set_stop(false);
    run(plot, 5, each_tick);
    const size_t before = points(plot).size();
    plot.set_stop(true);
    run(plot, 50, each_tick);
    EXPECT_EQ(points(plot).size(), before);
    plot.set_stop(false);
    run(plot, 5, each_tick);
    ASSERT_GT(points(plot).size(), before);
    for (size_t i = 1; i < points(plot).size(); ++i)
        EXPECT_EQ(points(plot)[i].jump, i == before) << i;
}

TEST_F(PlotWidgetTest, IgnoresValuesThatAreNotFinite) {
    PlotWidget plot("Value", {{"Value", Qt::red, &x}});
    plot.set_stop(false);
    run(plot, 1);
    x.set_value(5.0, now);
    x.set_value(std::numeric_limits<double>::infinity(), now);
    x.set_value(std::nan(""), now);
    run(plot, 20);
    EXPECT_EQ(*plot.plot()->curves().y_range(), (PlotCurves::Range{5, 5}));
    EXPECT_EQ(key_text(plot), "Value: 5.0");
}

TEST_F(PlotWidgetTest, LegendShowsTheNewestValues) {
    PlotWidget plot("Value", {{"Voltage", Qt::red, &x, format_voltage}, {"", Qt::blue, &y, plain_text(" ppm")}});
    plot.set_stop(false);
    x.set_value(12.5, now);
    y.set_value(410, now);
    run(plot, 1);
    EXPECT_EQ(key_text(plot, 0), "Voltage: 12.500 V");
    EXPECT_EQ(key_text(plot, 1), "410 ppm");
}

TEST_F(PlotWidgetTest, LegendButtonsHideTheirCurves) {
    PlotWidget plot("Value", {{"X", Qt::red, &x}, {"Y", Qt::blue, &y}}, {.key = PlotOptions::right_no_icon});
    plot.set_stop(false);
    const auto each_tick = [&] {
        x.set_value(3, now);
        y.set_value(1000, now);
    };
    run(plot, 5, each_tick);
    EXPECT_GE(plot.plot()->y_ticks().value_max, 1000);

    qobject_cast<QToolButton *>(plot.get_key_item(1))->click();
    EXPECT_EQ(plot.plot()->y_ticks(), (TickConfig{2, 4, 1, 5}));
    const size_t count = points(plot, 1).size();
    run(plot, 5, each_tick);
    EXPECT_GT(points(plot, 1).size(), count);
    EXPECT_EQ(key_text(plot, 1), "Y");
}

TEST_F(PlotWidgetTest, ASharedButtonClearsEachPlotAndTheirClocks) {
    QPushButton clear_graphs;
    PlotWidget first("X", {{"X", Qt::red, &x}}, {.clear_button = &clear_graphs});
    PlotWidget second("Y", {{"Y", Qt::red, &y}}, {.clear_button = &clear_graphs});
    second.set_fixed_y_scale(0, 1, 1, 1);
    for (PlotWidget *plot : {&first, &second}) {
        plot->set_stop(false);
        run(*plot, 300, [&] {
            x.set_value(4, now);
            y.set_value(90, now);
        });
    }
    const TickConfig ticks = first.plot()->y_ticks();
    clear_graphs.click();
    EXPECT_TRUE(points(first).empty());
    EXPECT_TRUE(points(second).empty());
    EXPECT_EQ(first.plot()->y_ticks(), ticks);
    EXPECT_EQ(second.plot()->y_ticks(), (TickConfig{0, 1, 1, 1}));

    run(first, 5, [&] { x.set_value(4, now + 50ms); });
    EXPECT_LT(points(first).back().x, 1);
}

TEST_F(PlotWidgetTest, SiblingsAlignTheirCurves) {
    PlotWidget voltage("Voltage [V]", {{"", Qt::red}}, {.key = PlotOptions::no_key});
    PlotWidget current("Current [A]", {{"", Qt::red}}, {.key = PlotOptions::no_key});
    voltage.add_y_scale_sibling(&current);
    current.add_y_scale_sibling(&voltage);
    for (PlotWidget *plot : {&voltage, &current}) {
        plot->resize(400, 300);
        plot->show();
    }
    const double time[] = {0, 20}, wide[] = {-100000, 100000}, narrow[] = {0, 9};
    const auto show = [&](std::span<const double> volts, std::span<const double> amperes) {
        voltage.set_data(0, time, volts);
        current.set_data(0, time, amperes);
        EXPECT_EQ(voltage.plot()->curve_rect().left(), current.plot()->curve_rect().left());
        return voltage.plot()->curve_rect().left();
    };
    const int left = show(wide, narrow);
    EXPECT_EQ(show(narrow, wide), left);
    EXPECT_LT(show(narrow, narrow), left);
}

TEST_F(PlotWidgetTest, RepaintsAllChangesButLittleElse) {
    QTimer never;
    PlotWidget plot("Value", {{"X", Qt::red, &x}, {"Y", Qt::blue, &y}},
                    {.external_timer = &never, .key = PlotOptions::no_key});
    plot.set_fixed_y_scale(-1, 1, 1, 5);
    plot.resize(600, 300);
    plot.show();
    plot.set_stop(false);

    struct PaintLog : QObject {
        int narrow = 0, wide = 0;
        bool eventFilter(QObject *area, QEvent *event) override {
            if (event->type() == QEvent::Paint) {
                const int width = static_cast<QWidget *>(area)->width();
                const int strip = std::ceil(1.5 * width / 20);
                ++(static_cast<QPaintEvent *>(event)->rect().width() <= strip ? narrow : wide);
            }
            return false;
        }
    } log;
    auto *area = plot.plot()->findChild<QWidget *>();
    area->installEventFilter(&log);
    for (const int seconds : {5, 20}) { // partly filled, then full and scrolling once a second
        run(plot, 10 * seconds, [&] { x.set_value(0.5, now); });
        on_screen(plot);
        log.narrow = log.wide = 0;
        for (int i = 0; i < 40; ++i) {
            x.set_value(std::sin(i), now);
            if (i % 9 == 0)
                y.set_value(std::cos(i), now);
            run(plot, 1);
            const QImage shown = on_screen(plot);
            area->update();
            plot.plot()->update();
            ASSERT_LE(largest_difference(shown, on_screen(plot)), 20) << "more than rounding, tick " << i;
        }
    }
    EXPECT_EQ(log.wide, 40 + 4) << "one for each full update above, and one for each second that the axis moves on";
    EXPECT_EQ(log.narrow, 36);
}

TEST_F(PlotWidgetTest, CanBePaintedWithoutSpaceForItsCurves) {
    Plot plot("Value", {{"Value", Qt::red}}, {.x_scale_skip_last_tick = false}, nullptr);
    for (const QSize size : {QSize(1, 1), QSize(40, 60), QSize(90, 30), QSize(300, 52)}) {
        plot.resize(size);
        EXPECT_EQ(plot.grab().size(), size); // an axis without length must not cause an endless loop
    }
}

TEST_F(PlotWidgetTest, IsNeverTooSmallForItsTexts) {
    QWidget window;
    auto *plot = new PlotWidget("CO2 Concentration [ppm]", {{"CO2 Concentration", Qt::red, &x, plain_text(" ppm")}});
    (new QVBoxLayout(&window))->addWidget(plot);
    plot->set_stop(false);
    for (const int pixels : {12, 24, 36}) {
        QFont font = window.font();
        font.setPixelSize(pixels);
        window.setFont(font);
        run(*plot, 1, [&] { x.set_value(412, now); });
        window.resize(1, 1);
        window.show();
        QCoreApplication::processEvents();
        const auto text_width = [&](const QString &text) { return QFontMetrics(font).horizontalAdvance(text); };
        EXPECT_GE(plot->plot()->curve_rect().height(), text_width("Concentration"));
        EXPECT_GE(plot->width(), text_width("Clear Graph" + key_text(*plot)));
    }
}

TEST_F(PlotWidgetTest, SettingTheMovingAverageDoesNotCallTheCallback) {
    std::vector<int> lengths;
    PlotWidget plot("Value", {{"Value", Qt::red, &x}},
                    {.moving_average_config = MovingAverageConfig{1, 1000, [&](int n) { lengths.push_back(n); }}});
    plot.set_moving_average_value(25);
    EXPECT_EQ(plot.get_moving_average_value(), 25);
    plot.findChild<QSpinBox *>("spin_moving_average_length")->setValue(30);
    EXPECT_THAT(lengths, ElementsAre(30));
}

TEST_F(PlotWidgetTest, RejectsAnUpdateIntervalThatIsTooLong) {
    EXPECT_THROW(PlotWidget("Value", {{"Value", Qt::red, &x}}, {.update_interval = 0.5}), std::invalid_argument);
}
