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
    // Once connected: what the peer doesn't acknowledge for so long is dropped, and the connection with it.
    void limit_silence(std::chrono::milliseconds limit);

    // Waits for bytes and returns how many came. None means that the peer closed the connection, or an error.
    size_t read(std::span<uint8_t> buffer, std::error_code &error);
    // Takes as many bytes as there is room for at once, and returns how many.
    size_t write(std::span<const uint8_t> bytes, std::error_code &error);
    // Waits until there is room again, but no longer than the time limit.
    void wait_for_room(std::chrono::milliseconds time_limit);

    // Ends every call that is under way in another thread, connect() included.
    void shut_down();

private:
    struct State;
    std::shared_ptr<State> state_;
};
