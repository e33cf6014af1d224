// The console of the OXA Quorb during a large burst of output.
#include <future>
#include <thread>

#include <fcntl.h>
#include <unistd.h>

#include <benchmark/benchmark.h>

#include "benchmarks/main_window/viewer.h"
#include "oxa/console/terminal_widget.h"
#include "simulator/pseudo_serial_port.h"

using namespace std::chrono_literals;

namespace {

constexpr size_t BURST = 1'000'000;
const std::string REQUEST = "\x1b[5n", ANSWER = "\x1b[0n";

std::string make_burst() {
    std::string burst;
    for (int i = 0; burst.size() < BURST; ++i)
        burst += "drwxr-xr-x 2 root root \x1b[3" + std::to_string(i % 8) + "mfile_" + std::to_string(i) + "\x1b[0m\r\n";
    return burst;
}

void write_all(int file, std::string_view text) {
    while (!text.empty())
        text.remove_prefix(size_t(std::max<ssize_t>(0, write(file, text.data(), text.size()))));
}

void read_all(int file, size_t size) {
    char buffer[32768];
    while (size > 0)
        size -= size_t(std::max<ssize_t>(0, read(file, buffer, std::min(size, sizeof buffer))));
}

// Measures the time from the first byte to the answer to a request after the last, compared with only reading the port.
void terminal_burst(benchmark::State &state) {
    const std::string burst = make_burst();
    const PseudoSerialPort bare_port, port;
    const int bare = open(bare_port.path().c_str(), O_RDWR | O_NOCTTY);
    oxa::TerminalWidget terminal;
    terminal.show();
    terminal.execute(QString::fromStdString(port.path()));
    terminal.send("ready");
    run_events(100ms);
    read_all(port.far_end(), 5);

    double bare_seconds = 0, seconds = 0, longest = 0, longest_work = 0;
    for (auto _ : state) {
        auto start = Clock::now();
        std::thread bare_host([&] { write_all(bare_port.far_end(), burst); });
        read_all(bare, burst.size());
        bare_seconds += seconds_since(start);
        bare_host.join();

        BlockedTime blocked;
        start = Clock::now();
        auto host = std::async(std::launch::async, [&] {
            write_all(port.far_end(), burst + REQUEST);
            read_all(port.far_end(), ANSWER.size());
            return seconds_since(start);
        });
        while (host.wait_for(0s) != std::future_status::ready)
            run_events(1ms);
        const double duration = host.get();
        run_events(50ms); // until the end is shown
        state.SetIterationTime(duration);
        seconds += duration;
        longest = std::max(longest, blocked.longest);
        longest_work = std::max(longest_work, blocked.longest_work);
    }
    state.counters["terminal/bare"] = seconds / bare_seconds;
    state.counters["blocked_ms"] = 1000 * longest;
    state.counters["blocked_work_ms"] = 1000 * longest_work;
    close(bare);
    close(port.far_end());
    close(bare_port.far_end());
}
BENCHMARK(terminal_burst)->UseManualTime()->Unit(benchmark::kMillisecond);

} // namespace
