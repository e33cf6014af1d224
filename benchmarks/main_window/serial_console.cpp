// Sends a lot of text through the consoles of serial modules.
#include <benchmark/benchmark.h>

#include <QComboBox>
#include <QCoreApplication>
#include <QKeyEvent>
#include <QTabWidget>

#include "benchmarks/main_window/viewer.h"
#include "bindings/ip_connection.h"
#include "bindings/quorblet_unknown.h"
#include "plugin_system/tab_window.h"
#include "simulator/simulator.h"
#include "widgets/hexedit_widget.h"

using namespace std::chrono_literals;

namespace {

void enter(QComboBox *input, const QString &line) {
    input->setEditText(line);
    QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
    QCoreApplication::sendEvent(input, &enter);
}

double call_only(int port, int calls) {
    IPConnection connection;
    connection.connect("127.0.0.1", port);
    const QuorbletUnknown device("S1", connection);
    const auto start = Clock::now();
    for (int i = 0; i < calls; ++i)
        benchmark::DoNotOptimize(device.get_identity());
    return seconds_since(start);
}

// Sends 100 kB through the console of a serial module with a loopback, compared with the bare calls that this takes.
void serial_console(benchmark::State &state, const char *kind, int line_length) {
    constexpr int BYTES = 100'000, BYTES_IN_CALL = 60;
    Simulator simulator;
    simulator.plug(kind, "S1");
    Viewer viewer;
    viewer.connect(simulator.port(), 1);
    auto *tab = viewer.window.findChild<TabWindow *>();
    viewer.window.findChild<QTabWidget *>()->setCurrentWidget(tab);
    run_events(1s); // until the module reports received data
    auto *input = tab->findChild<QComboBox *>("combo_input");
    const auto *received = tab->findChild<QHexeditWidget *>();

    QByteArray sent;
    double blocked = 0, work = 0, time = 0, bare_time = 0;
    for (auto _ : state) {
        bare_time += call_only(simulator.port(), BYTES / BYTES_IN_CALL);
        BlockedTime sending;
        const auto start = Clock::now();
        for (int line = 0; line < BYTES / line_length; ++line) {
            const QString text = QString::number(line).rightJustified(line_length - 2, '.');
            enter(input, text);
            sent += text.toLatin1() + "\r\n";
            QCoreApplication::processEvents();
        }
        while (received->dataSize() < sent.size() && seconds_since(start) < 60)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        const double one = seconds_since(start);
        time += one;
        state.SetIterationTime(one);
        run_events(100ms); // until the text is shown
        blocked = std::max(blocked, sending.longest);
        work = std::max(work, sending.longest_work);
    }
    if (received->allBytes() != sent)
        state.SkipWithError("Not all has come back");
    state.counters["viewer/bare"] = time / bare_time;
    state.counters["blocked_ms"] = 1000 * blocked;
    state.counters["blocked_work_ms"] = 1000 * work;
}
#define SERIAL_CONSOLE(kind, line_length)                                                                              \
    BENCHMARK_CAPTURE(serial_console, kind, #kind, line_length)                                                        \
        ->Iterations(5)                                                                                                \
        ->UseManualTime()                                                                                              \
        ->Unit(benchmark::kMillisecond)
SERIAL_CONSOLE(rs232, 60);
SERIAL_CONSOLE(rs232_v2, 50'000);
SERIAL_CONSOLE(rs485, 50'000);

} // namespace
