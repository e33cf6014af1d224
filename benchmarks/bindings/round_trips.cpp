// Measures round trips of a getter, compared with a bare blocking socket that exchanges the same bytes. "ratio" is the
// getter's rate divided by that of the socket. Each thread calls a device of its own.
#include "bindings/ip_connection.h"
#include "bindings/quorblet_unknown.h"
#include "bindings/tcp_socket.h"
#include "bindings/uid.h"
#include "tests/bindings/scripted_peer.h"

#include <benchmark/benchmark.h>

#include <thread>

using Clock = std::chrono::steady_clock;

static std::jthread answer_every_request(ScriptedPeer::Session session) {
    return std::jthread([session]() mutable {
        for (Bytes request = session.receive(); !request.empty(); request = session.receive())
            session.send(answer_to(request, "12 34"_hex));
    });
}

static void round_trips(benchmark::State &state) {
    constexpr int CALLS = 2000;
    auto thread_count = uint64_t(state.range(0));

    ScriptedPeer peer;
    IPConnection connection;
    connection.connect("127.0.0.1", peer.port());
    std::jthread server = answer_every_request(peer.accept());
    TcpSocket bare;
    bare.connect("127.0.0.1", peer.port(), std::chrono::seconds(5));
    std::jthread bare_server = answer_every_request(peer.accept());

    std::chrono::duration<double> time{}, bare_time{};
    for (auto _ : state) {
        auto start = Clock::now();
        std::vector<std::jthread> threads;
        for (uint64_t thread = 0; thread < thread_count; ++thread)
            threads.emplace_back([device = QuorbletUnknown(base58encode(100 + thread), connection)] {
                for (int call = 0; call < CALLS; ++call)
                    benchmark::DoNotOptimize(device.get_chip_temperature());
            });
        threads.clear();
        auto middle = Clock::now();
        const Bytes request = "64 00 00 00 08 f2 18 00"_hex;
        std::array<uint8_t, 64> answer;
        std::error_code error;
        for (int call = 0; call < CALLS; ++call) {
            bare.write(request, error);
            bare.read(answer, error);
        }
        time += middle - start;
        bare_time += Clock::now() - middle;
    }
    double bare_calls = double(state.iterations()) * CALLS;
    state.counters["calls_per_second"] = bare_calls * double(thread_count) / time.count();
    state.counters["bare_per_second"] = bare_calls / bare_time.count();
    state.counters["ratio"] = double(thread_count) * bare_time.count() / time.count();

    connection.disconnect();
    bare.shut_down();
}
BENCHMARK(round_trips)
    ->ArgName("threads")
    ->RangeMultiplier(2)
    ->Range(1, 8)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
