#pragma once

#include "simulator/event_loop.h"

#include <cstdint>
#include <map>
#include <span>
#include <vector>

using Bytes = std::vector<uint8_t>;

// Accepts clients and splits their data into packets. Can also misbehave. Use it only on the event loop's thread.
class PacketServer {
public:
    struct Client {
        int number; // counted from 1
        bool authenticated = false;
        Bytes nonce;
    };

    // Port 0 picks a free one. Only clients on this computer can connect.
    PacketServer(EventLoop &loop, int port, std::function<void(Client &, std::span<const uint8_t> packet)> on_packet,
                 std::function<void()> on_clients_changed);
    ~PacketServer();

    int port() const { return port_; }
    int client_count() const { return int(connections_.size()); }

    void send(const Client &client, std::span<const uint8_t> packet);
    void send_to_all(std::span<const uint8_t> packet, bool only_authenticated = false);

    void close(const Client &client);
    void close_all();
    void listen(bool on);

    // Ways in which the server can misbehave.
    struct Manners {
        bool close_after_accepting = false;
        bool stop_reading = false;
        int split_size = 0; // if above 0, data is sent in pieces of this size, 1 ms apart
        int join_count = 0; // if above 0, packets are held back until there are this many
    };
    void set_manners(const Manners &manners);

private:
    struct Sockets;
    struct Connection;

    void accept();
    void read(const std::shared_ptr<Connection> &connection);
    void take_packets(const std::shared_ptr<Connection> &connection);
    void write(const std::shared_ptr<Connection> &connection);
    void drop(const std::shared_ptr<Connection> &connection);

    EventLoop &loop_;
    std::unique_ptr<Sockets> sockets_;
    int port_ = 0;
    std::function<void(Client &, std::span<const uint8_t>)> on_packet_;
    std::function<void()> on_clients_changed_;
    std::map<int, std::shared_ptr<Connection>> connections_;
    int last_number_ = 0;
    Manners manners_;
};
