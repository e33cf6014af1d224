#include <algorithm>
#include <atomic>
#include <chrono>

#include <benchmark/benchmark.h>

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QFile>
#include <QTemporaryDir>
#include <QTimer>

#include "bindings/ip_connection.h"
#include "core/job.h"
#include "oxa/board/file.h"
#include "simulator/oxa/board.h"
#include "simulator/simulator.h"

// Copies 10 MB to the simulated board and back, compared with a bare loop that sends the same requests and ignores the
// data. "ratio" is the speed of the copy divided by that of the bare loop. Meanwhile, a timer measures the longest
// pause of the GUI thread.
namespace {

using Clock = std::chrono::steady_clock;

constexpr int SIZE = 10'000'000, READ_BURST = 3000, CHUNK = 61, CHUNKS = 50;
const QString PATH = "/tmp/data";

struct Bench {
    Bench() {
        connection.connect("127.0.0.1", simulator.port());
        QFile file(local);
        file.open(QIODevice::WriteOnly);
        file.write(QByteArray(SIZE, 'x'));
    }

    template <class F> static double seconds(F f) {
        const auto start = Clock::now();
        f();
        return std::chrono::duration<double>(Clock::now() - start).count();
    }

    Simulator simulator;
    simulated_oxa::Board &board = simulated_oxa::Board::of(simulator.plug<QuorbOXA>("oxa"));
    IPConnection connection;
    const QTemporaryDir folder;
    const QString local = folder.path() + "/data";
};

void write_in_a_bare_loop(const QuorbOXA &device, int file) {
    std::atomic<int> confirmed = 0;
    device.register_callback(QuorbOXA::CALLBACK_ASYNC_FILE_WRITE, [&](int, int, int) {
        confirmed++;
        confirmed.notify_one();
    });
    const std::array<uint8_t, CHUNK> chunk{};
    for (int burst = 0; burst < SIZE / (CHUNK * CHUNKS); burst++) {
        for (int i = 1; i < CHUNKS; i++)
            device.write_file_unchecked(file, chunk, CHUNK);
        device.write_file_async(file, chunk, CHUNK);
        confirmed.wait(burst);
    }
    device.clear_callbacks();
}

void read_in_a_bare_loop(const QuorbOXA &device, int file) {
    std::atomic<int> bursts = 0;
    int bytes = 0;
    device.register_callback(QuorbOXA::CALLBACK_ASYNC_FILE_READ, [&](int, int, const auto &, int length) {
        bytes += length;
        if (bytes % READ_BURST == 0) {
            bursts++;
            bursts.notify_one();
        }
    });
    for (int burst = 0; burst < SIZE / READ_BURST; burst++) {
        device.read_file_async(file, READ_BURST);
        bursts.wait(burst);
    }
    device.clear_callbacks();
}

// Runs f as a job that reports its progress to the GUI thread. Returns the longest pause of that thread, in ms.
template <class F> double run_beside_window(F f) {
    QEventLoop loop;
    double pause = 0;
    QElapsedTimer since_last;
    QTimer timer;
    QObject::connect(&timer, &QTimer::timeout, [&] {
        pause = std::max(pause, double(since_last.nsecsElapsed()) / 1e6);
        since_last.start();
    });
    since_last.start();
    timer.start(1);
    const auto progress = in_gui_thread(&loop, [](qint64) {});
    run_job(&loop, [&f, progress] { f(progress); }, [&] { loop.quit(); });
    loop.exec();
    return pause;
}

enum Direction { UP, DOWN };

void copy(benchmark::State &state) {
    Bench bench;
    double copying = 0, bare = 0, pause = 0;
    for (auto _ : state) {
        const QuorbOXA device("oxa", bench.connection);
        const oxa::Session session(device);
        const auto create = [&] { return oxa::File::create(session, PATH, 0644); };
        const auto open = [&] { return oxa::File::open(session, PATH); };
        if (state.range(0) == UP) {
            copying += Bench::seconds([&] {
                pause = std::max(pause, run_beside_window([&](const oxa::Progress &progress) {
                                     oxa::upload(bench.local, create(), progress);
                                 }));
            });
            bare += Bench::seconds([&] { write_in_a_bare_loop(device, create().id()); });
        } else {
            bench.board.write_file(PATH.toStdString(), std::string(SIZE, 'x'));
            copying += Bench::seconds([&] {
                pause = std::max(pause, run_beside_window([&](const oxa::Progress &progress) {
                                     oxa::download(open(), bench.local, progress);
                                 }));
            });
            bare += Bench::seconds([&] { read_in_a_bare_loop(device, open().id()); });
        }
    }
    state.counters["MB/s"] = double(state.iterations()) * SIZE / 1e6 / copying;
    state.counters["ratio"] = bare / copying;
    state.counters["pause_ms"] = pause;
}

BENCHMARK(copy)->ArgName("down")->Arg(UP)->Arg(DOWN)->Iterations(5)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char **argv) {
    const QCoreApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    wait_for_jobs();
}
