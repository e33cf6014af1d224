#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <system_error>

// One outgoing TCP connection, made once. One thread may read while others write or shut it down.
class TcpSocket {
public:
    TcpSocket();
    ~TcpSocket();

    std::error_code connect(const std::string &host, int port, std::chrono::milliseconds time_limit);

    // Waits for bytes and returns how many came. None means that the peer closed the connection, or an error.
    size_t read(std::span<uint8_t> buffer, std::error_code &error);
    std::error_code write(std::span<const uint8_t> bytes);

    // Ends every call that is under way in another thread, connect() included.
    void shut_down();

private:
    struct State;
    std::shared_ptr<State> state_;
};
