#include "flashing/esp8266/qn_serial.h"

#include <algorithm>
#include <thread>

#include "bindings/error.h"

using namespace std::chrono_literals;

std::chrono::steady_clock::time_point FlashClock::now() {
    return std::chrono::steady_clock::now();
}

void FlashClock::sleep(std::chrono::milliseconds time) {
    std::this_thread::sleep_for(time);
}

FlashClock &FlashClock::real() {
    static FlashClock clock;
    return clock;
}

QNSerial::QNSerial(const QuorbMaster &master, FlashClock &clock) : master_(master), clock_(clock) {
    clock_.sleep(1s);
}

void QNSerial::write(const QByteArray &data) {
    std::array<uint8_t, 60> piece;
    for (int sent = 0; sent < data.size(); sent += int(piece.size())) {
        const int size = std::min(int(piece.size()), data.size() - sent);
        piece = {};
        std::copy_n(data.begin() + sent, size, piece.begin());
        try {
            master_.write_wifi2_serial_port(piece, size);
        } catch (const Error &) {
            throw std::runtime_error("Failed to write data");
        }
    }
}

QByteArray QNSerial::read(int size) {
    const auto start = clock_.now();
    while (buffer_.size() < size && clock_.now() - start <= timeout_) {
        try {
            const auto [data, received] = master_.read_wifi2_serial_port(60);
            buffer_.append(reinterpret_cast<const char *>(data.data()), std::min(int(received), int(data.size())));
        } catch (const Error &) {
            throw std::runtime_error("Failed to read data");
        }
        if (buffer_.size() < size)
            clock_.sleep(100ms);
    }
    const QByteArray data = buffer_.left(size);
    buffer_.remove(0, size);
    return data;
}
