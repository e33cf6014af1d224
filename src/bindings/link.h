#pragma once

#include "bindings/tcp_socket.h"

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

class ConnectionCore;

// A connected socket with the thread that reads from it and the thread that finds out when the peer is gone. Both
// report to the connection, which closes the link from a third thread.
//
// A peer that is slow to read holds up nobody for longer than a moment: what it doesn't take at once is sent later.
class Link {
public:
    Link(ConnectionCore &connection, std::shared_ptr<TcpSocket> socket);
    ~Link() { close(); }

    void start();
    // False if the link is lost, which the connection then knows.
    bool send(std::span<const uint8_t> packet);
    // Ends whatever waits for the peer, at once.
    void shut_down();
    // Returns when both threads have ended.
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
    std::vector<uint8_t> backlog_; // of what was sent
    bool ended_ = false;
    std::atomic<bool> silent_ = true; // no traffic since the last look

    std::thread receiver_, watcher_;
};
