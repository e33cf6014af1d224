#include "tcp_socket.h"

#define ASIO_STANDALONE
#include <asio.hpp>

#include <mutex>
#include <thread>

#include <poll.h>
#include <sys/socket.h>

using asio::ip::tcp;

struct TcpSocket::State {
    asio::io_context context; // runs only while connecting
    tcp::socket socket{context};
    std::error_code connect_error;

    std::mutex mutex;
    bool connected = false, shut_down = false;
};

TcpSocket::TcpSocket() : state_(std::make_shared<State>()) {}

TcpSocket::~TcpSocket() = default;

std::error_code TcpSocket::connect(const std::string &host, int port, std::chrono::milliseconds time_limit) {
    State &state = *state_;
    state.connect_error = asio::error::timed_out;
    auto wait_for_lookup = asio::make_work_guard(state.context);

    // Nothing can interrupt the system's name lookup. Its thread shares the state, so that we need not wait for it.
    auto look_up = [shared = state_, host, port] {
        asio::io_context context;
        std::error_code error;
        auto endpoints = tcp::resolver(context).resolve(tcp::v4(), host, std::to_string(port),
                                                        tcp::resolver::numeric_service, error);
        asio::post(shared->context, [&state = *shared, error, endpoints] {
            auto finish = [&state](std::error_code error, const tcp::endpoint & = {}) {
                state.connect_error = error;
                state.context.stop();
            };
            if (error)
                finish(error);
            else
                asio::async_connect(state.socket, endpoints, finish);
        });
    };
    try {
        std::thread(look_up).detach();
    } catch (const std::system_error &no_thread) {
        return no_thread.code();
    }
    state.context.run_for(time_limit);
    if (state.connect_error.category() == asio::error::get_system_category())
        state.connect_error.assign(state.connect_error.value(), std::system_category()); // comparable to std::errc
    if (state.connect_error)
        return state.connect_error;

    std::error_code error;
    state.socket.set_option(tcp::no_delay(true), error);
    state.socket.native_non_blocking(false, error);
    std::lock_guard lock(state.mutex);
    state.connected = true;
    return state.shut_down ? asio::error::operation_aborted : std::error_code();
}

size_t TcpSocket::read(std::span<uint8_t> buffer, std::error_code &error) {
    size_t count;
    do {
        count = state_->socket.read_some(asio::buffer(buffer.data(), buffer.size()), error);
    } while (error == asio::error::interrupted);
    if (error == asio::error::eof)
        error.clear();
    return count;
}

// Asio would wait for room.
size_t TcpSocket::write(std::span<const uint8_t> bytes, std::error_code &error) {
    ssize_t count = send(state_->socket.native_handle(), bytes.data(), bytes.size(), MSG_DONTWAIT | MSG_NOSIGNAL);
    if (count >= 0)
        return size_t(count);
    if (errno != EAGAIN)
        error.assign(errno, std::system_category());
    return 0;
}

void TcpSocket::wait_for_room(std::chrono::milliseconds time_limit) {
    pollfd entry{state_->socket.native_handle(), POLLOUT, 0};
    while (poll(&entry, 1, int(time_limit.count())) < 0 && errno == EINTR)
        ;
}

void TcpSocket::shut_down() {
    std::lock_guard lock(state_->mutex);
    state_->shut_down = true;
    state_->context.stop();
    std::error_code ignored; // the peer may have been faster
    if (state_->connected)
        state_->socket.shutdown(tcp::socket::shutdown_both, ignored);
}
