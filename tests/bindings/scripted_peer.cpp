#include "tests/bindings/scripted_peer.h"

#define ASIO_STANDALONE
#include <asio.hpp>

#include <linux/filter.h>

using asio::ip::tcp;

Bytes operator""_hex(const char *text, size_t length) {
    Bytes bytes;
    int digits = 0;
    for (char character : std::string_view(text, length)) {
        if (character == ' ')
            continue;
        int digit = character <= '9' ? character - '0' : (character | 0x20) - 'a' + 10;
        if (digits++ % 2 == 0)
            bytes.push_back(uint8_t(digit << 4));
        else
            bytes.back() |= uint8_t(digit);
    }
    return bytes;
}

Bytes operator+(Bytes first, const Bytes &second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

Bytes answer_to(const Bytes &request, const Bytes &payload, int error_code) {
    Bytes answer(request.begin(), request.begin() + 8);
    answer[4] = uint8_t(8 + payload.size());
    answer[7] = uint8_t(error_code << 6);
    return answer + payload;
}

struct ScriptedPeer::Session::State {
    asio::io_context context;
    tcp::socket socket{context};
};

struct ScriptedPeer::State {
    State(const tcp::endpoint &endpoint, int backlog) : acceptor(context, endpoint.protocol()) {
        acceptor.set_option(tcp::acceptor::reuse_address(true));
        acceptor.bind(endpoint);
        acceptor.listen(backlog);
    }

    asio::io_context context;
    tcp::acceptor acceptor;
};

void ScriptedPeer::Session::send(const Bytes &bytes) {
    std::error_code error; // the client may have closed the connection
    asio::write(state_->socket, asio::buffer(bytes), error);
}

Bytes ScriptedPeer::Session::receive() {
    std::error_code error;
    Bytes packet(8);
    asio::read(state_->socket, asio::buffer(packet), error);
    if (!error) {
        packet.resize(packet[4]);
        asio::read(state_->socket, asio::buffer(packet) + 8, error);
    }
    return error ? Bytes() : packet;
}

void ScriptedPeer::Session::close() {
    std::error_code error;
    state_->socket.shutdown(tcp::socket::shutdown_both, error);
    state_->socket.close(error);
}

bool ScriptedPeer::Session::break_line(bool broken) {
    sock_filter drop_everything = BPF_STMT(BPF_RET | BPF_K, 0);
    const sock_fprog program{1, &drop_everything};
    return setsockopt(state_->socket.native_handle(), SOL_SOCKET, broken ? SO_ATTACH_FILTER : SO_DETACH_FILTER,
                      &program, sizeof(program)) == 0;
}

ScriptedPeer::ScriptedPeer(int port, int backlog)
    : state_(std::make_unique<State>(tcp::endpoint(asio::ip::address_v4::loopback(), uint16_t(port)), backlog)) {}

ScriptedPeer::~ScriptedPeer() = default;

int ScriptedPeer::port() const {
    return state_->acceptor.local_endpoint().port();
}

ScriptedPeer::Session ScriptedPeer::accept() {
    Session session;
    session.state_ = std::make_shared<Session::State>();
    state_->acceptor.accept(session.state_->socket);
    session.state_->socket.set_option(tcp::no_delay(true));
    return session;
}
