// Measures callbacks from the socket to the handler, compared with a plain loop that reads and parses the same bytes.
#include "bindings/ip_connection.h"
#include "bindings/packet.h"
#include "bindings/quorblet_unknown.h"
#include "bindings/tcp_socket.h"
#include "tests/bindings/scripted_peer.h"

#include <benchmark/benchmark.h>

#include <thread>

using Clock = std::chrono::steady_clock;

static constexpr int CALLBACKS = 100'000;

static void parse_plainly(TcpSocket &socket) {
    std::array<uint8_t, 8192> buffer;
    std::error_code error;
    size_t filled = 0;
    for (int count = 0; count < CALLBACKS;) {
        filled += socket.read(std::span(buffer).subspan(filled), error);
        std::span<const uint8_t> bytes(buffer.data(), filled);
        for (; bytes.size() >= 34; bytes = bytes.subspan(34), ++count) {
            PayloadReader reader(bytes.subspan(PACKET_HEADER_SIZE), GET_IDENTITY.response);
            benchmark::DoNotOptimize(reader.read<Identity>());
        }
        std::ranges::copy(bytes, buffer.begin());
        filled = bytes.size();
    }
}

static void callbacks(benchmark::State &state) {
    Bytes packet = "48 00 00 00 22 fd 00 00  54 45 53 54 00 00 00 00  30 00 00 00 00 00 00 00"
                   "61  01 00 00  02 00 03  50 08  00"_hex;
    Bytes stream;
    for (int i = 0; i < CALLBACKS; ++i)
        stream.insert(stream.end(), packet.begin(), packet.end());

    ScriptedPeer peer;
    IPConnection connection;
    int count = 0;
    Inbox<int> done;
    connection.register_callback(IPConnection::CALLBACK_ENUMERATE, [&](const Identity &, int) {
        if (++count % CALLBACKS == 0)
            done.put(count);
    });
    connection.connect("127.0.0.1", peer.port());
    ScriptedPeer::Session session = peer.accept();
    TcpSocket bare;
    bare.connect("127.0.0.1", peer.port(), std::chrono::seconds(5));
    ScriptedPeer::Session bare_session = peer.accept();

    std::chrono::duration<double> time{}, plain_time{};
    for (auto _ : state) {
        auto start = Clock::now();
        session.send(stream);
        done.take();
        auto middle = Clock::now();
        std::jthread sender([&] { bare_session.send(stream); });
        parse_plainly(bare);
        time += middle - start;
        plain_time += Clock::now() - middle;
    }
    state.counters["callbacks_per_second"] = double(count) / time.count();
    state.counters["plain_per_second"] = double(count) / plain_time.count();
    state.counters["ratio"] = plain_time.count() / time.count();
}
BENCHMARK(callbacks)->Unit(benchmark::kMillisecond)->UseRealTime();
