// A busy CAN bus: the tab keeps and shows all frames.
#include <atomic>
#include <optional>
#include <unistd.h>

#include <benchmark/benchmark.h>

#include <QApplication>
#include <QFileDialog>
#include <QTabWidget>
#include <QTableView>
#include <QTemporaryDir>

#include "benchmarks/main_window/viewer.h"
#include "plugin_system/tab_window.h"
#include "simulator/simulator.h"

using namespace std::chrono_literals;

namespace {

constexpr int FRAMES_PER_SECOND = 2000, SECONDS = 60;

// Saves the history and returns the number of lines in the file.
int save(QWidget *tab, double &blocked_ms) {
    const QTemporaryDir directory;
    std::optional<BlockedTime> blocked;
    const QString path = directory.filePath("frames.log");
    QTimer::singleShot(0, tab, [&] {
        auto *dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
        dialog->selectFile(path);
        static_cast<QDialog *>(dialog)->accept();
        blocked.emplace(); // the dialog isn't measured
    });
    auto *button = tab->findChild<QAbstractButton *>("button_save_history");
    button->click();
    while (!button->isEnabled())
        run_events(1ms);
    blocked->end_turn();
    blocked_ms = 1000 * blocked->longest;
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? int(file.readAll().count('\n')) : 0;
}

void can_history(benchmark::State &state) {
    Simulator simulator;
    SimulatedDevice &device = simulator.plug("can_v2", "C1");
    device.cancel("traffic");
    Viewer viewer;
    viewer.connect(simulator.port(), 1);
    auto *tab = viewer.window.findChild<TabWindow *>();
    viewer.window.findChild<QTabWidget *>()->setCurrentWidget(tab);
    const QAbstractItemModel &history = *tab->findChild<QTableView *>("tree_history")->model();
    run_events(1s);

    for (auto _ : state) {
        const double memory = resident_mebibytes(getpid());
        const double work = processor_seconds(CLOCK_THREAD_CPUTIME_ID);
        BlockedTime receiving;
        std::atomic<int> sent = 0;
        const auto start = Clock::now();
        device.every("load", 5ms, [&] {
            const int due = std::min(int(seconds_since(start) * FRAMES_PER_SECOND), FRAMES_PER_SECOND * SECONDS);
            for (; sent < due; ++sent)
                device.callback("CALLBACK_FRAME_READ", {2, sent.load(), {1, 2, 3, 4, 5, 6, 7, 8}});
        });
        run_events(std::chrono::seconds(SECONDS));
        while (sent < FRAMES_PER_SECOND * SECONDS)
            run_events(10ms);
        run_events(1s); // until the last frames have arrived
        receiving.end_turn();
        device.cancel("load");
        state.counters["gui_cores"] = (processor_seconds(CLOCK_THREAD_CPUTIME_ID) - work) / (SECONDS + 1);
        state.counters["MiB"] = resident_mebibytes(getpid()) - memory;
        state.counters["frames"] = history.rowCount();
        state.counters["blocked_ms"] = 1000 * receiving.longest;
        state.counters["blocked_work_ms"] = 1000 * receiving.longest_work;
    }
    double blocked_ms;
    state.counters["lines"] = save(tab, blocked_ms);
    state.counters["saving_blocked_ms"] = blocked_ms;
}
BENCHMARK(can_history)->Iterations(1)->UseRealTime()->Unit(benchmark::kSecond);

} // namespace
