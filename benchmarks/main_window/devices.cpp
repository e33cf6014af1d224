// The main window with simulated devices. Their daemon is a separate process, so that its CPU time isn't counted.
#include <algorithm>
#include <thread>

#include <benchmark/benchmark.h>

#include <QComboBox>
#include <QCoreApplication>
#include <QLabel>
#include <QProcess>
#include <QStackedWidget>
#include <QTabWidget>

#include "benchmarks/main_window/viewer.h"
#include "bindings/device_class.h"
#include "bindings/ip_connection.h"
#include "bindings/quorblet_unknown.h"
#include "core/inventory.h"
#include "plugin_system/plugin_manager.h"
#include "plugin_system/tab_window.h"

using namespace std::chrono_literals;

namespace {

class Daemon {
public:
    explicit Daemon(const QStringList &kinds) {
        process_.start(QCoreApplication::applicationDirPath() + "/quorbd-simulator",
                       QStringList{"--port", "0"} + kinds);
        process_.setReadChannel(QProcess::StandardError);
        while (!process_.canReadLine() && process_.waitForReadyRead()) {
        }
        port = process_.readLine().trimmed().split(' ').last().toInt(); // "Simulating 20 devices on port 4223"
    }
    ~Daemon() {
        process_.kill();
        process_.waitForFinished();
    }

    int port = 0;

private:
    QProcess process_;
};

// Returns count device kinds: boards with four modules each. The modules cycle through all kinds that have a tab.
QStringList kinds_with_tabs(int count) {
    const PluginManager manager;
    QStringList modules, kinds;
    for (const DeviceClass *kind : device_classes()) {
        if (kind->class_name.starts_with("Quorblet") && std::ranges::any_of(manager.plugins, [&](const auto &plugin) {
                return plugin.has_device_identifier(kind->identifier);
            }))
            modules.append(QString::fromUtf8(kind->url_part.data(), int(kind->url_part.size())));
    }
    for (int i = 0; i < count; ++i)
        kinds.append(i % 5 == 0 ? "master" : modules[i % modules.size()]);
    return kinds;
}

double enumerate_only(int port, int devices) {
    const auto start = Clock::now();
    std::atomic<int> count = 0;
    IPConnection connection;
    connection.register_callback(IPConnection::CALLBACK_ENUMERATE, [&](const Identity &, int) {
        ++count;
        count.notify_one();
    });
    connection.connect("127.0.0.1", port);
    connection.enumerate();
    for (int seen = 0; seen < devices; seen = count)
        count.wait(seen);
    return seconds_since(start);
}

// Measures the time from a click on "Connect" until the tree shows all devices, compared with only enumerating them.
void connecting(benchmark::State &state) {
    const int devices = int(state.range(0));
    const Daemon daemon(kinds_with_tabs(devices));
    Viewer viewer;
    double time = 0, bare_time = 0, blocked = 0, work = 0, end_blocked = 0;
    for (auto _ : state) {
        bare_time += enumerate_only(daemon.port, devices);
        {
            BlockedTime connecting;
            const auto start = Clock::now();
            viewer.connect(daemon.port, devices);
            const double one = seconds_since(start);
            connecting.end_turn();
            time += one;
            state.SetIterationTime(one);
            blocked = std::max(blocked, connecting.longest);
            work = std::max(work, connecting.longest_work);
        }
        BlockedTime disconnecting;
        viewer.disconnect();
        disconnecting.end_turn();
        end_blocked = std::max(end_blocked, disconnecting.longest);
    }
    state.counters["viewer/bare"] = time / bare_time;
    state.counters["blocked_ms"] = 1000 * blocked;
    state.counters["blocked_work_ms"] = 1000 * work;
    state.counters["disconnect_blocked_ms"] = 1000 * end_blocked;
}
BENCHMARK(connecting)
    ->ArgName("devices")
    ->Arg(1)
    ->Arg(20)
    ->Arg(200)
    ->Iterations(5)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

// Records when each tab was added to the window, and waits until all have been removed.
class TabWatch : public QObject {
public:
    explicit TabWatch(const QTabWidget *tabs) { tabs->findChild<QStackedWidget *>()->installEventFilter(this); }

    bool eventFilter(QObject *, QEvent *event) override {
        if (event->type() == QEvent::ChildAdded)
            arrivals_.push_back({seconds_since(start_), processor_seconds(CLOCK_THREAD_CPUTIME_ID)});
        else if (event->type() == QEvent::ChildRemoved)
            ++gone_;
        return false;
    }
    // Elapsed time and CPU time in seconds: since the start, or between the arrivals of two tabs.
    struct Cost {
        double seconds = 0, work = 0;
    };
    Cost cost(size_t first, size_t last) const {
        return {arrivals_.at(last).seconds - arrivals_.at(first).seconds,
                arrivals_.at(last).work - arrivals_.at(first).work};
    }
    void wait_until_gone() const {
        while (gone_ < arrivals_.size())
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }

private:
    const Clock::time_point start_ = Clock::now();
    std::vector<Cost> arrivals_;
    size_t gone_ = 0;
};

// Makes each tab show the icon for an available update.
void publish_updates() {
    LatestFirmwares latest;
    for (const DeviceClass *kind : device_classes()) {
        const QString name = QString::fromUtf8(kind->url_part.data(), int(kind->url_part.size()));
        latest.firmware_infos[name].firmware_version_latest = {99, 0, 0};
        latest.plugin_infos[name].firmware_version_latest = {99, 0, 0};
    }
    inventory().update_latest_fws(latest);
}

// Compares the cost of the first and the last of many devices. Measures how long (dis)connecting all blocks the window.
void many_devices(benchmark::State &state) {
    constexpr int DEVICES = 1000, PART = 100;
    const Daemon daemon(kinds_with_tabs(DEVICES));
    Viewer viewer;
    if (state.range(0))
        publish_updates();
    TabWatch::Cost first, last;
    double end = 0, blocked = 0, work = 0, end_blocked = 0, end_work = 0;
    for (auto _ : state) {
        const TabWatch tabs(viewer.window.findChild<QTabWidget *>());
        {
            BlockedTime connecting;
            viewer.connect(daemon.port, DEVICES);
            connecting.end_turn();
            blocked = std::max(blocked, connecting.longest);
            work = std::max(work, connecting.longest_work);
        }
        for (auto &[sum, begin] : {std::pair(&first, 0), {&last, DEVICES - 1 - PART}}) {
            const auto [seconds, work] = tabs.cost(begin, begin + PART);
            sum->seconds += seconds;
            sum->work += work;
        }

        BlockedTime disconnecting;
        const auto start = Clock::now();
        viewer.disconnect();
        tabs.wait_until_gone();
        end += seconds_since(start);
        disconnecting.end_turn();
        end_blocked = std::max(end_blocked, disconnecting.longest);
        end_work = std::max(end_work, disconnecting.longest_work);
    }
    inventory().reset_latest_fws();
    state.counters["first_ms"] = 1000 * first.seconds / double(state.iterations());
    state.counters["last_ms"] = 1000 * last.seconds / double(state.iterations());
    state.counters["last/first"] = last.seconds / first.seconds;
    state.counters["last/first_work"] = last.work / first.work;
    state.counters["blocked_ms"] = 1000 * blocked;
    state.counters["blocked_work_ms"] = 1000 * work;
    state.counters["disconnect_ms"] = 1000 * end / double(state.iterations());
    state.counters["disconnect_blocked_ms"] = 1000 * end_blocked;
    state.counters["disconnect_blocked_work_ms"] = 1000 * end_work;
}
BENCHMARK(many_devices)->ArgName("updates")->Arg(0)->Arg(1)->Iterations(5)->Unit(benchmark::kMillisecond);

constexpr int TABS = 20;

// Calls a getter on as many threads and as often as the tabs do. Returns the CPU time in seconds.
double poll_only(int port, std::chrono::seconds duration) {
    IPConnection connection;
    connection.connect("127.0.0.1", port);
    const QuorbletUnknown device("M1", connection);
    const double before = processor_seconds(CLOCK_PROCESS_CPUTIME_ID);
    const auto end = Clock::now() + duration;
    std::vector<std::jthread> threads;
    for (int i = 0; i < TABS; ++i)
        threads.emplace_back([device, end] {
            for (auto next = Clock::now(); next < end; std::this_thread::sleep_until(next += 100ms))
                benchmark::DoNotOptimize(device.get_identity());
        });
    threads.clear();
    return processor_seconds(CLOCK_PROCESS_CPUTIME_ID) - before;
}

constexpr std::chrono::seconds FILLING = 21s, MEASURED = 10s; // the plots show the last 20 s

// Measures the CPU usage of detached tabs with full plots, in cores.
void detached_tabs(benchmark::State &state) {
    QStringList kinds;
    for (int i = 0; i < TABS / 4; ++i)
        kinds += {"master", "temperature", "ambient_light", "accelerometer", "accelerometer_v2"};
    const Daemon daemon(kinds);
    const double bare_work = poll_only(daemon.port, MEASURED);

    Viewer viewer;
    viewer.connect(daemon.port, int(kinds.size()));
    for (TabWindow *tab : viewer.window.findChildren<TabWindow *>()) {
        if (!tab->objectName().startsWith("tab_window_M")) // boards stay
            tab->untab();
    }
    run_events(FILLING);
    for (auto _ : state) {
        const double before = processor_seconds(CLOCK_PROCESS_CPUTIME_ID);
        run_events(MEASURED);
        const double work = processor_seconds(CLOCK_PROCESS_CPUTIME_ID) - before;
        state.counters["cores"] = work / double(MEASURED.count());
        state.counters["viewer/bare"] = work / bare_work;
    }
}
BENCHMARK(detached_tabs)->Iterations(1)->UseRealTime()->Unit(benchmark::kSecond);

// Measures the CPU usage of the window without user input, in cores, and the longest time in which it was blocked.
void watch_window(benchmark::State &state) {
    for (auto _ : state) {
        const double before = processor_seconds(CLOCK_PROCESS_CPUTIME_ID);
        run_events(MEASURED);
        state.counters["cores"] = (processor_seconds(CLOCK_PROCESS_CPUTIME_ID) - before) / double(MEASURED.count());
        BlockedTime blocked; // only now, since its timer uses CPU time, too
        run_events(MEASURED);
        blocked.end_turn();
        state.counters["blocked_ms"] = 1000 * blocked.longest;
        state.counters["blocked_work_ms"] = 1000 * blocked.longest_work;
    }
}

// The tab with the most to show: 23 plots and a 3D view of the turning board, which is missing without an X server.
void turning_board(benchmark::State &state) {
    const Daemon daemon({"imu_v2"});
    Viewer viewer;
    {
        BlockedTime opening;
        viewer.connect(daemon.port, 1);
        auto *tab = viewer.window.findChild<TabWindow *>();
        viewer.window.findChild<QTabWidget *>()->setCurrentWidget(tab);
        tab->findChild<QAbstractButton *>("button_save_orientation")->click();
        run_events(1s);
        state.counters["opening_blocked_ms"] = 1000 * opening.longest;
        state.counters["opening_blocked_work_ms"] = 1000 * opening.longest_work;
    }
    run_events(FILLING);
    watch_window(state);
}
BENCHMARK(turning_board)->Iterations(1)->UseRealTime()->Unit(benchmark::kSecond);

// The stream of a thermal camera at full rate, shown in the smallest and the largest size.
void thermal_images(benchmark::State &state) {
    const Daemon daemon({"thermal_imaging"});
    Viewer viewer;
    viewer.connect(daemon.port, 2);
    auto *tab = viewer.window.findChild<TabWindow *>("tab_window_a1");
    viewer.window.findChild<QTabWidget *>()->setCurrentWidget(tab);
    tab->findChild<QComboBox *>("combo_scale_factor")->setCurrentIndex(int(state.range(0)));
    viewer.window.resize(1700, 1000); // has room for the largest image
    run_events(3s);                   // until the tab shows the rate
    watch_window(state);
    state.counters["images/s"] = tab->findChild<QLabel *>("label_fps")->text().toDouble();
}
BENCHMARK(thermal_images)->ArgName("scale")->Arg(0)->Arg(4)->Iterations(1)->UseRealTime()->Unit(benchmark::kSecond);

} // namespace
