#include "bindings/tcp_socket.h"

#define ASIO_STANDALONE
#include <asio.hpp>

#include <mutex>
#include <thread>

#ifndef _WIN32
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#endif

using asio::ip::tcp;

struct TcpSocket::State {
    asio::io_context context; // runs only while connecting
    tcp::socket socket{context};
    std::error_code connect_error;

    std::mutex mutex;
    bool connected = false, shut_down = false;

    bool is_shut_down() {
        std::lock_guard lock(mutex);
        return shut_down;
    }
};

// Replaces the system's texts, which blame name servers: "Host not found (non-authoritative), try again later".
class LookupErrors final : public std::error_category {
public:
    static constexpr int ONLY_IPV6 = -1;

    const char *name() const noexcept override { return "lookup"; }
    std::string message(int code) const override {
        return code == ONLY_IPV6 ? "The address must be IPv4, not IPv6" : "Host not found";
    }
};
static const LookupErrors LOOKUP_ERRORS;

#ifdef _WIN32

// On Windows, shutting down a socket doesn't wake the threads that wait for it. They use a non-blocking socket instead,
// and check for a shutdown from time to time.
static constexpr bool BLOCKS = false;

static bool is_ready(tcp::socket &socket, short events, std::chrono::milliseconds time_limit) {
    WSAPOLLFD entry{socket.native_handle(), events, 0};
    return WSAPoll(&entry, 1, int(time_limit.count())) != 0;
}

static void wait_for_bytes(tcp::socket &socket) {
    is_ready(socket, POLLRDNORM, std::chrono::milliseconds(100));
}

static size_t write_now(tcp::socket &socket, std::span<const uint8_t> bytes, std::error_code &error) {
    size_t count = socket.write_some(asio::buffer(bytes.data(), bytes.size()), error);
    if (error == asio::error::would_block)
        error.clear();
    return count;
}

#else

static constexpr bool BLOCKS = true;

static bool is_ready(tcp::socket &socket, short events, std::chrono::milliseconds time_limit) {
    pollfd entry{socket.native_handle(), events, 0};
    int ready;
    do
        ready = poll(&entry, 1, int(time_limit.count()));
    while (ready < 0 && errno == EINTR);
    return ready != 0;
}

static void wait_for_bytes(tcp::socket &) {} // reading blocks

#ifndef MSG_NOSIGNAL
#define MSG_NOSIGNAL 0 // Asio has disabled the signal for the whole socket
#endif

// Doesn't use Asio, which would block until there is room.
static size_t write_now(tcp::socket &socket, std::span<const uint8_t> bytes, std::error_code &error) {
    ssize_t count = send(socket.native_handle(), bytes.data(), bytes.size(), MSG_DONTWAIT | MSG_NOSIGNAL);
    if (count >= 0)
        return size_t(count);
    if (errno != EAGAIN)
        error.assign(errno, std::system_category());
    return 0;
}

#endif

TcpSocket::TcpSocket() : state_(std::make_shared<State>()) {}

TcpSocket::~TcpSocket() = default;

std::error_code TcpSocket::connect(const std::string &host, int port, std::chrono::milliseconds time_limit) {
    State &state = *state_;
    state.connect_error = asio::error::timed_out;
    auto wait_for_lookup = asio::make_work_guard(state.context);

    // The system's name lookup can't be interrupted. Its thread co-owns the state, so that it may outlive this call.
    auto look_up = [shared = state_, host, port] {
        asio::io_context context;
        tcp::resolver resolver(context);
        std::error_code error, error_v6;
        auto resolve = [&](const tcp &protocol, std::error_code &failure) {
            return resolver.resolve(protocol, host, std::to_string(port), tcp::resolver::numeric_service, failure);
        };
        auto endpoints = resolve(tcp::v4(), error);
        if (error && !resolve(tcp::v6(), error_v6).empty())
            error.assign(LookupErrors::ONLY_IPV6, LOOKUP_ERRORS);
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
    if (state.connect_error.category() == asio::error::get_netdb_category())
        state.connect_error.assign(state.connect_error.value(), LOOKUP_ERRORS);
    if (state.connect_error)
        return state.connect_error;

    std::error_code error;
    state.socket.set_option(tcp::no_delay(true), error);
    state.socket.non_blocking(!BLOCKS, error);
    state.socket.native_non_blocking(!BLOCKS, error);
    std::lock_guard lock(state.mutex);
    state.connected = true;
    return state.shut_down ? asio::error::operation_aborted : std::error_code();
}

// By default, the system retransmits for minutes, so stale requests would still arrive.
void TcpSocket::limit_silence(std::chrono::milliseconds limit) {
#if defined(TCP_USER_TIMEOUT) // Linux
    constexpr int OPTION = TCP_USER_TIMEOUT;
    using Unit = std::chrono::milliseconds;
#elif defined(TCP_RXT_CONNDROPTIME) // macOS
    constexpr int OPTION = TCP_RXT_CONNDROPTIME;
    using Unit = std::chrono::seconds;
#else                               // Windows
    constexpr int OPTION = 5; // TCP_MAXRT, which some headers lack
    using Unit = std::chrono::seconds;
#endif
    auto value = int(std::chrono::ceil<Unit>(limit).count());
    setsockopt(state_->socket.native_handle(), IPPROTO_TCP, OPTION, reinterpret_cast<const char *>(&value),
               sizeof(value));
}

size_t TcpSocket::read(std::span<uint8_t> buffer, std::error_code &error) {
    size_t count;
    do {
        wait_for_bytes(state_->socket);
        count = state_->socket.read_some(asio::buffer(buffer.data(), buffer.size()), error);
    } while (error == asio::error::interrupted || (error == asio::error::would_block && !state_->is_shut_down()));
    if (error == asio::error::eof)
        error.clear();
    return count;
}

size_t TcpSocket::write(std::span<const uint8_t> bytes, std::error_code &error) {
    return write_now(state_->socket, bytes, error);
}

void TcpSocket::wait_for_room(std::chrono::milliseconds time_limit) {
    is_ready(state_->socket, POLLWRNORM, time_limit);
}

void TcpSocket::shut_down() {
    std::lock_guard lock(state_->mutex);
    state_->shut_down = true;
    state_->context.stop();
    std::error_code ignored; // the peer may already have closed the connection
    if (state_->connected)
        state_->socket.shutdown(tcp::socket::shutdown_both, ignored);
}
