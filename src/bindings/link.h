#pragma once

#include "tcp_socket.h"

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>

class ConnectionCore;

// A connected socket with the thread that reads from it and the thread that finds out when the peer is gone. Both
// report to the connection, which closes the link from a third thread.
class Link {
public:
    Link(ConnectionCore &connection, std::shared_ptr<TcpSocket> socket);
    ~Link() { close(); }

    void start();
    // False if the packet could not be written; the connection then knows that the link is lost.
    bool send(std::span<const uint8_t> packet);
    // Ends whatever waits for the peer, at once.
    void shut_down() { socket_->shut_down(); }
    // Returns when both threads have ended.
    void close();

private:
    void receive();
    void probe();
    bool write(std::span<const uint8_t> packet);

    ConnectionCore &connection_;
    const std::shared_ptr<TcpSocket> socket_;

    std::mutex write_mutex_;
    std::condition_variable written_;
    bool writing_ = false;
    uint64_t writes_ = 0;
    std::atomic<bool> silent_ = true; // no traffic since the last look

    std::mutex close_mutex_;
    std::condition_variable closing_;
    bool closed_ = false;

    std::thread receiver_, prober_;
};
