#include "simulator/packet_server.h"

#include <array>

#define ASIO_STANDALONE
#include <asio/io_context.hpp>
#include <asio/ip/tcp.hpp>
#include <asio/write.hpp>

using asio::ip::tcp;

namespace {

constexpr size_t HEADER_SIZE = 8;

// Size of the send queue, in bytes, at which a client that doesn't read is disconnected.
constexpr size_t MAXIMUM_BACKLOG = 64 << 20;

} // namespace

struct PacketServer::Sockets {
    tcp::socket port_holder; // reserves the port while the server isn't listening
    tcp::acceptor acceptor;
};

struct PacketServer::Connection {
    Connection(tcp::socket socket, int number) : socket(std::move(socket)), client{number} {}

    tcp::socket socket;
    Client client;
    std::array<uint8_t, 8192> chunk;
    Bytes received;
    bool reading = false;
    Bytes waiting, leaving;
    int waiting_packets = 0;
    EventLoop::Timer pause;
};

PacketServer::PacketServer(EventLoop &loop, int port, std::function<void(Client &, std::span<const uint8_t>)> on_packet,
                           std::function<void()> on_clients_changed)
    : loop_(loop),
      sockets_(new Sockets{tcp::socket(loop.context(), tcp::v4()), tcp::acceptor(loop.context())}),
      on_packet_(std::move(on_packet)),
      on_clients_changed_(std::move(on_clients_changed)) {
    sockets_->port_holder.set_option(tcp::socket::reuse_address(true));
    sockets_->port_holder.bind({asio::ip::address_v4::loopback(), uint16_t(port)});
    port_ = sockets_->port_holder.local_endpoint().port();
    listen(true);
}

PacketServer::~PacketServer() = default;

void PacketServer::listen(bool on) {
    if (on == sockets_->acceptor.is_open())
        return;
    if (!on)
        return sockets_->acceptor.close();
    sockets_->acceptor.open(tcp::v4());
    sockets_->acceptor.set_option(tcp::acceptor::reuse_address(true));
    sockets_->acceptor.bind({asio::ip::address_v4::loopback(), uint16_t(port_)});
    sockets_->acceptor.listen();
    accept();
}

void PacketServer::accept() {
    sockets_->acceptor.async_accept([this](asio::error_code error, tcp::socket socket) {
        if (error == asio::error::operation_aborted || !sockets_->acceptor.is_open())
            return;
        if (!error && !manners_.close_after_accepting) {
            socket.set_option(tcp::no_delay(true), error);
            auto connection = std::make_shared<Connection>(std::move(socket), ++last_number_);
            connections_[last_number_] = connection;
            read(connection);
            on_clients_changed_();
        }
        accept();
    });
}

void PacketServer::read(const std::shared_ptr<Connection> &connection) {
    if (connection->reading || manners_.stop_reading)
        return;
    connection->reading = true;
    connection->socket.async_read_some(
        asio::buffer(connection->chunk), [this, connection](asio::error_code error, size_t size) {
            connection->reading = false;
            if (error)
                return drop(connection);
            connection->received.insert(connection->received.end(), connection->chunk.begin(),
                                        connection->chunk.begin() + std::ptrdiff_t(size));
            take_packets(connection);
            read(connection);
        });
}

void PacketServer::take_packets(const std::shared_ptr<Connection> &connection) {
    std::span<const uint8_t> rest(connection->received);
    while (rest.size() >= HEADER_SIZE && connection->socket.is_open()) {
        size_t length = rest[4];
        if (length < HEADER_SIZE)
            return drop(connection);
        if (rest.size() < length)
            break;
        on_packet_(connection->client, rest.first(length));
        rest = rest.subspan(length);
    }
    connection->received.erase(connection->received.begin(), connection->received.end() - std::ptrdiff_t(rest.size()));
}

void PacketServer::send(const Client &client, std::span<const uint8_t> packet) {
    auto found = connections_.find(client.number);
    if (found == connections_.end())
        return;
    auto connection = found->second;
    connection->waiting.insert(connection->waiting.end(), packet.begin(), packet.end());
    ++connection->waiting_packets;
    if (connection->waiting.size() > MAXIMUM_BACKLOG)
        return drop(connection);
    write(connection);
}

void PacketServer::send_to_all(std::span<const uint8_t> packet, bool only_authenticated) {
    auto connections = connections_;
    for (auto &[number, connection] : connections) {
        if (connection->client.authenticated || !only_authenticated)
            send(connection->client, packet);
    }
}

void PacketServer::write(const std::shared_ptr<Connection> &connection) {
    if (!connection->leaving.empty() || connection->waiting.empty() ||
        connection->waiting_packets < manners_.join_count)
        return;
    size_t size = connection->waiting.size();
    if (manners_.split_size > 0)
        size = std::min(size, size_t(manners_.split_size));
    auto end = connection->waiting.begin() + std::ptrdiff_t(size);
    connection->leaving.assign(connection->waiting.begin(), end);
    connection->waiting.erase(connection->waiting.begin(), end);
    if (connection->waiting.empty())
        connection->waiting_packets = 0;

    auto go_on = [this, connection] {
        connection->leaving.clear();
        write(connection);
    };
    asio::async_write(connection->socket, asio::buffer(connection->leaving),
                      [this, connection, go_on](asio::error_code error, size_t) {
                          if (error)
                              return drop(connection);
                          if (manners_.split_size == 0)
                              return go_on();
                          connection->pause = loop_.after(std::chrono::milliseconds(1), go_on);
                      });
}

void PacketServer::drop(const std::shared_ptr<Connection> &connection) {
    asio::error_code ignored;
    connection->pause = {};
    connection->socket.shutdown(tcp::socket::shutdown_both, ignored);
    connection->socket.close(ignored);
    if (connections_.erase(connection->client.number))
        on_clients_changed_();
}

void PacketServer::close(const Client &client) {
    if (auto found = connections_.find(client.number); found != connections_.end())
        drop(std::shared_ptr(found->second));
}

void PacketServer::close_all() {
    auto connections = connections_;
    for (auto &[number, connection] : connections)
        drop(connection);
}

void PacketServer::set_manners(const Manners &manners) {
    manners_ = manners;
    for (auto &[number, connection] : connections_) {
        read(connection);
        write(connection);
    }
}
