#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <system_error>

// An outgoing TCP connection, for a single connect(). One thread may read while others write or shut it down.
class TcpSocket {
public:
    TcpSocket();
    ~TcpSocket();

    std::error_code connect(const std::string &host, int port, std::chrono::milliseconds time_limit);
    // Call it after connect(). Drops the connection if sent data isn't acknowledged within limit.
    void limit_silence(std::chrono::milliseconds limit);

    // Blocks until data arrives and returns its size. 0 means an error, or that the peer closed the connection.
    size_t read(std::span<uint8_t> buffer, std::error_code &error);
    // Writes as many bytes as possible without blocking, and returns their number.
    size_t write(std::span<const uint8_t> bytes, std::error_code &error);
    // Blocks until write() can continue, but no longer than time_limit.
    void wait_for_room(std::chrono::milliseconds time_limit);

    // Interrupts all calls that are running on other threads, including connect().
    void shut_down();

private:
    struct State;
    std::shared_ptr<State> state_;
};
