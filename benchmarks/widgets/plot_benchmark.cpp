#include <chrono>
#include <cmath>

#include <benchmark/benchmark.h>

#include <QApplication>
#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <QTimer>

#include "widgets/plot_area.h"
#include "widgets/plot_widget.h"

using Clock = CurveValueWrapper::Clock;

namespace {

constexpr Qt::GlobalColor COLORS[] = {Qt::red, Qt::darkGreen, Qt::blue, Qt::black};

double seconds(Clock::duration duration) {
    return std::chrono::duration<double>(duration).count();
}

// Draws the plot's curves, as a program without axes, legend and moving time would.
void paint_bare(QImage &image, const Plot &plot) {
    const QRect rect = plot.curve_rect();
    const TickConfig &ticks = plot.y_ticks();
    QPainter painter(&image);
    painter.fillRect(rect, QColor(245, 245, 245));
    painter.setRenderHint(QPainter::Antialiasing);
    for (size_t i = 0; i < std::size(COLORS); ++i) {
        const auto &points = plot.curves().curves()[i].points;
        QPainterPath path;
        for (const auto &point : points) {
            const QPointF pixel(rect.left() + (point.x - points.front().x) * rect.width() / 20,
                                rect.bottom() -
                                    (point.y - ticks.value_min) * rect.height() / (ticks.value_max - ticks.value_min));
            path.elementCount() == 0 ? path.moveTo(pixel) : path.lineTo(pixel);
        }
        painter.setPen(QPen(COLORS[i], 1.01));
        painter.drawPath(path);
    }
}

// Measures one tick of a full plot with four curves at 10 samples per second, until its window is painted, compared
// with painting the same four paths once with a bare QPainter.
void live_plot(benchmark::State &state) {
    CurveValueWrapper values[std::size(COLORS)];
    std::vector<CurveConfig> curves;
    for (size_t i = 0; i < std::size(COLORS); ++i)
        curves.push_back({QString::number(i), COLORS[i], &values[i]});
    QTimer idle; // never started: the benchmark calls sample()
    PlotWidget plot("Value", curves, {.external_timer = &idle});
    plot.resize(600, 334);
    plot.show();
    plot.set_stop(false);

    Clock::time_point now = Clock::now();
    int ticks = 0;
    const auto tick = [&] {
        ++ticks;
        for (size_t i = 0; i < std::size(COLORS); ++i)
            values[i].set_value(qint64(1000 * std::sin(ticks / (10.0 + i)) + 100 * i), now);
        plot.sample(now += std::chrono::milliseconds(100));
        QCoreApplication::processEvents();
    };
    for (int i = 0; i < 250; ++i)
        tick();

    QImage image(plot.size(), QImage::Format_RGB32);
    Clock::duration plot_time{}, bare_time{};
    for (auto _ : state) {
        const auto begin = Clock::now();
        tick();
        const auto middle = Clock::now();
        paint_bare(image, *plot.plot());
        bare_time += Clock::now() - middle;
        plot_time += middle - begin;
        state.SetIterationTime(seconds(middle - begin));
    }
    state.counters["bare_us"] = 1e6 * seconds(bare_time) / state.iterations();
    state.counters["plot/bare"] = seconds(plot_time) / seconds(bare_time);
}
BENCHMARK(live_plot)->UseManualTime()->Unit(benchmark::kMicrosecond);

} // namespace

int main(int argc, char **argv) {
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
