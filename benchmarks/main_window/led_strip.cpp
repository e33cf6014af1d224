// The moving colour gradient on an LED strip that requests a frame every 10 ms.
#include <atomic>

#include <benchmark/benchmark.h>

#include <QTabWidget>

#include "benchmarks/main_window/viewer.h"
#include "bindings/quorblet_led_strip_v2.h"
#include "simulator/simulator.h"

using namespace std::chrono_literals;

namespace {

constexpr std::chrono::seconds MEASURED = 10s;
constexpr int FRAME_DURATION_MS = 10;

// Sends frames as fast as the strip confirms them, without a window. Returns the frames per second.
double send_only(int port, int leds) {
    IPConnection connection;
    connection.connect("127.0.0.1", port);
    const QuorbletLEDStripV2 device("L1", connection);
    const std::vector<uint8_t> values(size_t(leds) * 3);
    int frames = 0;
    const auto start = Clock::now();
    for (; seconds_since(start) < 2; ++frames)
        device.set_led_values(0, values);
    return frames / seconds_since(start);
}

void led_strip(benchmark::State &state) {
    const int leds = int(state.range(0));
    std::atomic<int> frames = 0;
    Simulator simulator;
    SimulatedDevice &strip = simulator.plug<QuorbletLEDStripV2>("L1");
    strip.on("set_led_values_low_level", [&](const json &chunk) { frames += chunk["value_chunk_offset"] == 0; });
    strip.misbehave({.delay = std::chrono::milliseconds(state.range(1))}, "set_led_values_low_level");
    strip.set("get_frame_duration", FRAME_DURATION_MS);
    state.counters["possible_frames/s"] = send_only(simulator.port(), leds);

    Viewer viewer;
    viewer.connect(simulator.port(), 1);
    auto *tab = viewer.window.findChild<QWidget *>("tab_window_L1");
    auto *tabs = viewer.window.findChild<QTabWidget *>();
    tabs->setCurrentWidget(tab);
    run_events(1s); // until the tab has read its settings
    tab->findChild<QSpinBox *>("spin_number_of_leds")->setValue(leds);
    tab->findChild<QSpinBox *>("spin_frame_duration_ms")->setValue(FRAME_DURATION_MS);
    tab->findChild<QAbstractButton *>("button_show_moving_color_gradient")->click();

    for (auto _ : state) {
        const double work = processor_seconds(CLOCK_THREAD_CPUTIME_ID);
        const int before = frames;
        const auto start = Clock::now();
        BlockedTime playing;
        run_events(MEASURED);
        playing.end_turn();
        const double seconds = seconds_since(start);
        state.counters["frames/s"] = (frames - before) / seconds;
        state.counters["gui_cores"] = (processor_seconds(CLOCK_THREAD_CPUTIME_ID) - work) / seconds;
        state.counters["blocked_ms"] = 1000 * playing.longest;
        state.counters["blocked_work_ms"] = 1000 * playing.longest_work;
    }
    const int sent = frames;
    tabs->setCurrentIndex(0); // frames that arrive from now on were still queued
    run_events(1s);
    state.counters["frames_after_leaving"] = frames - sent;
}
// In the last case, sending a frame takes longer than the strip shows it.
BENCHMARK(led_strip)
    ->ArgNames({"leds", "answer_ms"})
    ->Args({300, 0})
    ->Args({2048, 0})
    ->Args({2048, 1})
    ->Iterations(1)
    ->UseRealTime()
    ->Unit(benchmark::kSecond);

} // namespace
