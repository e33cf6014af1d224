#include <algorithm>
#include <atomic>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <thread>
#include <unistd.h>

#include <benchmark/benchmark.h>

#include "bindings/quorblet_ambient_light.h"
#include "data_logger/config.h"
#include "data_logger/data_logger.h"
#include "simulator/simulator.h"

namespace {

using Clock = std::chrono::steady_clock;

const std::string CSV_FILE = std::filesystem::temp_directory_path() / "data_logger_benchmark.csv";

// Simulated devices that count how often they are read.
struct Bench {
    explicit Bench(int count) {
        for (int i = 0; i < count; ++i) {
            uids.push_back(std::string(1, char('a' + i)));
            simulator.plug<QuorbletAmbientLight>(uids.back()).live("get_illuminance", [this] {
                return int(++readings % 10'000);
            });
        }
    }

    std::unique_ptr<DataLogger> start_logger() const {
        json devices = json::array();
        for (const std::string &uid : uids) {
            devices.push_back(create_device_entry(device_specs().at(QuorbletAmbientLight::DEVICE_DISPLAY_NAME), uid));
            devices.back()["values"]["Illuminance"]["interval"] = 1e-6; // no pause between readings
        }
        std::filesystem::remove(CSV_FILE);
        return ::start_logger({
            {"hosts", {{"default", {{"name", "127.0.0.1"}, {"port", simulator.port()}, {"secret", nullptr}}}}},
            {"data",
             {{"time_format", "iso-msec"},
              {"time_format_strftime", ""},
              {"csv", {{"enabled", true}, {"file_name", CSV_FILE}}}}},
            {"debug", {{"log", {{"enabled", false}}}}},
            {"devices", devices},
        });
    }

    void wait_for_readings(long count) const {
        while (readings < count)
            std::this_thread::sleep_for(1ms);
    }

    Simulator simulator;
    std::vector<std::string> uids;
    std::atomic<long> readings = 0;
};

long count_samples() {
    std::ifstream file(CSV_FILE);
    return std::count(std::istreambuf_iterator(file), {}, '\n') - 1;
}

double seconds_since(Clock::time_point start) {
    return std::chrono::duration<double>(Clock::now() - start).count();
}

// Calls the same getters, with one thread per device, and ignores the results. Returns the time in seconds.
double read_in_plain_loops(Bench &bench, long count) {
    IPConnection connection;
    connection.connect("127.0.0.1", bench.simulator.port());
    bench.readings = 0;
    auto start = Clock::now();
    std::vector<std::thread> threads;
    for (const std::string &uid : bench.uids)
        threads.emplace_back([&bench, count, device = QuorbletAmbientLight(uid, connection)] {
            while (bench.readings < count)
                benchmark::DoNotOptimize(device.get_illuminance());
        });
    for (std::thread &thread : threads)
        thread.join();
    return seconds_since(start);
}

// Logs samples to a CSV file as fast as the devices answer.
void log_samples(benchmark::State &state) {
    constexpr long COUNT = 5'000;
    Bench bench(int(state.range(0)));
    double logger_time = 0, loop_time = 0, lost = 0;
    for (auto _ : state) {
        loop_time += read_in_plain_loops(bench, COUNT);
        bench.readings = 0;
        auto logger = bench.start_logger();
        auto start = Clock::now();
        bench.wait_for_readings(COUNT);
        logger->stop(); // also writes the samples that are still queued
        double time = seconds_since(start);
        logger_time += time;
        lost += double(bench.readings - count_samples());
        state.SetIterationTime(time);
    }
    state.counters["samples/s"] = double(COUNT) * double(state.iterations()) / logger_time;
    state.counters["logger/loop"] = loop_time / logger_time;
    state.counters["lost"] = lost;
}
BENCHMARK(log_samples)->Arg(1)->Arg(8)->Iterations(10)->UseManualTime()->Unit(benchmark::kMillisecond);

long resident_kilobytes() {
    long total, resident;
    std::ifstream("/proc/self/statm") >> total >> resident;
    return resident * sysconf(_SC_PAGESIZE) / 1024;
}

// Measures how much the memory grows over a million samples. The simulator logs the latest 100,000 requests, so this
// starts when that log is full.
void keep_memory_flat(benchmark::State &state) {
    constexpr long WARM_UP = 200'000, COUNT = 1'000'000;
    Bench bench(8);
    for (auto _ : state) {
        auto logger = bench.start_logger();
        bench.wait_for_readings(WARM_UP);
        long before = resident_kilobytes();
        bench.wait_for_readings(WARM_UP + COUNT);
        state.counters["growth_kB"] = double(resident_kilobytes() - before);
        state.counters["resident_kB"] = double(before);
        logger->stop();
        state.counters["lost"] = double(bench.readings - count_samples());
    }
    std::filesystem::remove(CSV_FILE);
}
BENCHMARK(keep_memory_flat)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace

BENCHMARK_MAIN();
