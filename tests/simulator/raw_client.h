#pragma once

#include <arpa/inet.h>
#include <chrono>
#include <cstdint>
#include <poll.h>
#include <span>
#include <stdexcept>
#include <sys/socket.h>
#include <unistd.h>
#include <vector>

// Speaks to a daemon byte by byte, without any of the project's own protocol code.
class RawClient {
public:
    using Bytes = std::vector<uint8_t>;

    explicit RawClient(int port) : socket_(::socket(AF_INET, SOCK_STREAM, 0)) {
        sockaddr_in address{AF_INET, htons(uint16_t(port)), {htonl(INADDR_LOOPBACK)}, {}};
        if (::connect(socket_, reinterpret_cast<sockaddr *>(&address), sizeof address) != 0) {
            ::close(socket_);
            throw std::runtime_error("Connection refused");
        }
    }
    ~RawClient() { ::close(socket_); }
    RawClient(const RawClient &) = delete;
    RawClient &operator=(const RawClient &) = delete;

    void send(const Bytes &bytes) { (void)!::write(socket_, bytes.data(), bytes.size()); }

    void request(uint32_t uid, int function_id, const Bytes &payload = {}, bool response_expected = true) {
        sequence_number_ = sequence_number_ % 15 + 1;
        Bytes packet{uint8_t(uid),
                     uint8_t(uid >> 8),
                     uint8_t(uid >> 16),
                     uint8_t(uid >> 24),
                     uint8_t(8 + payload.size()),
                     uint8_t(function_id),
                     uint8_t(sequence_number_ << 4 | response_expected << 3),
                     0};
        packet.insert(packet.end(), payload.begin(), payload.end());
        send(packet);
    }

    // Returns the next packet, or an empty one after a time-out or if the daemon has closed the connection.
    Bytes receive(int timeout_ms = 5000) {
        while (buffer_.size() < 8 || buffer_.size() < buffer_[4]) {
            pollfd wanted{socket_, POLLIN, 0};
            uint8_t bytes[4096];
            ssize_t size = ::poll(&wanted, 1, timeout_ms) == 1 ? ::read(socket_, bytes, sizeof bytes) : 0;
            if (size <= 0)
                return {};
            ++reads_;
            buffer_.insert(buffer_.end(), bytes, bytes + size);
        }
        Bytes packet(buffer_.begin(), buffer_.begin() + buffer_[4]);
        buffer_.erase(buffer_.begin(), buffer_.begin() + buffer_[4]);
        return packet;
    }

    // Sends a request and returns its answer. Skips callbacks.
    Bytes call(uint32_t uid, int function_id, const Bytes &payload = {}) {
        request(uid, function_id, payload);
        for (;;) {
            Bytes packet = receive();
            if (packet.empty() || (packet[5] == function_id && packet[6] >> 4 == sequence_number_))
                return packet;
        }
    }

    int reads() const { return reads_; }

private:
    int socket_;
    int sequence_number_ = 0;
    Bytes buffer_;
    int reads_ = 0;
};
