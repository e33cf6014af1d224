// Measures what many devices cost: the time from connect() until all have been enumerated and have an object that has
// checked their identity, and the memory of such an object.
#include "bindings/ip_connection.h"
#include "bindings/quorblet_color_v2.h"
#include "bindings/uid.h"
#include "simulator/simulator.h"
#include "tests/bindings/scripted_peer.h"

#include <benchmark/benchmark.h>

#include <malloc.h>

static void devices(benchmark::State &state) {
    Simulator simulator;
    for (int i = 0; i < state.range(0); ++i)
        simulator.plug<QuorbletColorV2>(base58encode(uint64_t(1000 + i)));

    for (auto _ : state) {
        IPConnection connection;
        Inbox<std::string> uids;
        connection.register_callback(IPConnection::CALLBACK_ENUMERATE,
                                     [&](const Identity &identity, int) { uids.put(identity.uid); });
        connection.connect("127.0.0.1", simulator.port());
        connection.enumerate();
        std::vector<QuorbletColorV2> objects;
        for (int i = 0; i < state.range(0); ++i)
            objects.emplace_back(uids.take(), connection).check_validity();
    }

    if (state.range(0) == 1)
        return; // too little to measure: malloc has that much to spare
    IPConnection connection;
    std::vector<QuorbletColorV2> objects;
    objects.reserve(size_t(state.range(0)));
    size_t before = mallinfo2().uordblks;
    for (int i = 0; i < state.range(0); ++i)
        objects.emplace_back(base58encode(uint64_t(1000 + i)), connection);
    state.counters["bytes_per_device"] = double(mallinfo2().uordblks - before) / double(state.range(0));
}
BENCHMARK(devices)->ArgName("devices")->Arg(1)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond)->UseRealTime();
