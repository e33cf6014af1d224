#include <atomic>
#include <ctime>

#include <benchmark/benchmark.h>

#include <QApplication>
#include <QComboBox>
#include <QElapsedTimer>
#include <QPushButton>
#include <QSpinBox>
#include <QTemporaryDir>
#include <QTimer>

#include "bindings/uid.h"
#include "core/inventory.h"
#include "main_window/main_window.h"
#include "plugin_system/tab_window.h"
#include "simulator/simulator.h"

namespace {

// Modules whose tabs are unlike each other, five to a board.
void plug(Simulator &simulator, int devices) {
    constexpr std::string_view KINDS[] = {"master", "temperature_v2", "dual_button_v2", "accelerometer", "humidity_v2"};
    std::string board;
    for (int i = 0; i < devices; ++i) {
        const std::string uid = base58encode(1000 + uint64_t(i));
        if (i % 5 == 0)
            board = uid;
        simulator.plug(KINDS[i % 5], uid,
                       {.parent = i % 5 ? board : "0", .position = char(i % 5 ? 'a' + i % 5 - 1 : '0')});
    }
}

// Runs the event loop until the condition holds, and returns the longest time for which it was busy, in seconds.
template <class Condition> double run_until(Condition condition) {
    double longest = 0;
    QElapsedTimer turn;
    while (!condition()) {
        turn.start();
        QApplication::processEvents();
        longest = std::max(longest, double(turn.nsecsElapsed()) * 1e-9);
    }
    return longest;
}

void click_connect(MainWindow &window) {
    window.findChild<QPushButton *>("button_connect")->click();
}

void connect_to(MainWindow &window, int port) {
    window.show();
    window.findChild<QComboBox *>("combo_host")->setEditText("127.0.0.1");
    window.findChild<QSpinBox *>("spin_port")->setValue(port);
    click_connect(window);
}

// From the click on "Connect" until every device has its tab and its row. "frozen" is the longest time for which the
// window didn't answer meanwhile; it should stay below 100 ms.
void connect_devices(benchmark::State &state) {
    const auto devices = size_t(state.range());
    Simulator simulator;
    plug(simulator, int(devices));
    MainWindow window;
    double frozen = 0;
    for (auto _ : state) {
        connect_to(window, simulator.port());
        frozen = std::max(frozen, run_until([&] { return inventory().get_device_infos().size() == devices; }));
        state.PauseTiming();
        click_connect(window);
        run_until([&] { return simulator.client_count() == 0; });
        state.ResumeTiming();
    }
    state.counters["frozen"] = frozen;
}
BENCHMARK(connect_devices)->Arg(1)->Arg(20)->Arg(200)->Unit(benchmark::kMillisecond)->UseRealTime();

// Detached tabs go on polling every 100 ms and drawing their plots. "cores" is the share of a processor that this
// takes, the simulated devices included; it should stay below a quarter.
void watch_detached_tabs(benchmark::State &state) {
    Simulator simulator;
    std::atomic<int> reads = 0;
    for (int i = 0; i < 20; ++i) {
        auto &device = simulator.plug("ambient_light", base58encode(1000 + uint64_t(i)), {.position = 'a'});
        device.live("get_illuminance", [&] { return 2000 + ++reads % 500; });
    }
    MainWindow window;
    connect_to(window, simulator.port());
    run_until([] { return inventory().get_device_infos().size() == 20; });
    for (const auto &info : inventory().get_device_infos())
        info->tab_window->untab();

    for (auto _ : state) {
        const std::clock_t start = std::clock();
        reads = 0;
        QTimer::singleShot(10'000, qApp, &QApplication::quit);
        QApplication::exec();
        state.counters["cores"] = double(std::clock() - start) / CLOCKS_PER_SEC / 10;
        state.counters["reads/s"] = reads / 10.0;
    }
}
BENCHMARK(watch_detached_tabs)->Iterations(1)->Unit(benchmark::kSecond)->UseRealTime();

} // namespace

int main(int argc, char **argv) {
    const QTemporaryDir settings; // not those of whoever runs this
    qputenv("XDG_CONFIG_HOME", settings.path().toUtf8());
    qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nonexistent");
    QApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
