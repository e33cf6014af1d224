#pragma once

#include "bindings/tcp_socket.h"

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

class ConnectionCore;

// A connected socket with two threads: one reads, the other sends the backlog and detects a lost peer. Both report a
// loss to the connection, which closes the link on its callback thread.
//
// A peer that reads slowly never blocks senders for long: data that it doesn't take at once is sent later.
class Link {
public:
    Link(ConnectionCore &connection, std::shared_ptr<TcpSocket> socket);
    ~Link() { close(); }

    void start();
    // Returns false if the link is lost, after reporting it to the connection.
    bool send(std::span<const uint8_t> packet);
    // Interrupts everything that waits for the peer.
    void shut_down();
    // Like shut_down(), but also joins both threads.
    void close();

private:
    void receive();
    void watch();
    bool write(std::span<const uint8_t> packet);
    bool write_backlog();

    ConnectionCore &connection_;
    const std::shared_ptr<TcpSocket> socket_;

    std::mutex mutex_;
    std::condition_variable changed_;
    std::vector<uint8_t> backlog_; // accepted by send(), but not yet by the socket
    bool ended_ = false;
    std::atomic<bool> silent_ = true; // no traffic since the last check

    std::thread receiver_, watcher_;
};
