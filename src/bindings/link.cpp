#include "link.h"

#include "connection_core.h"
#include "packet.h"

#include <algorithm>

static constexpr int FUNCTION_DISCONNECT_PROBE = 128;

Link::Link(ConnectionCore &connection, std::shared_ptr<TcpSocket> socket)
    : connection_(connection), socket_(std::move(socket)) {}

void Link::start() {
    receiver_ = std::thread(&Link::receive, this);
    prober_ = std::thread(&Link::probe, this);
}

void Link::close() {
    shut_down();
    {
        std::lock_guard lock(close_mutex_);
        closed_ = true;
    }
    closing_.notify_all();
    for (std::thread *thread : {&receiver_, &prober_})
        if (thread->joinable())
            thread->join();
}

bool Link::send(std::span<const uint8_t> packet) {
    if (!write(packet)) {
        connection_.lose(*this, IPConnection::DISCONNECT_REASON_ERROR);
        return false;
    }
    silent_ = false;
    return true;
}

bool Link::write(std::span<const uint8_t> packet) {
    std::unique_lock lock(write_mutex_);
    while (writing_) {
        // A peer that has stopped reading holds up a writer for ever. Whoever comes next notices that nothing moves.
        uint64_t writes = writes_;
        if (!written_.wait_for(lock, connection_.timing.probe_interval, [this] { return !writing_; }) &&
            writes == writes_)
            return false;
    }
    writing_ = true;
    lock.unlock();
    std::error_code error = socket_->write(packet);
    lock.lock();
    writing_ = false;
    ++writes_;
    written_.notify_one();
    return !error;
}

void Link::receive() {
    std::array<uint8_t, 8192> buffer;
    size_t filled = 0;
    for (;;) {
        std::error_code error;
        size_t count = socket_->read(std::span(buffer).subspan(filled), error);
        if (count == 0)
            return connection_.lose(*this, error ? IPConnection::DISCONNECT_REASON_ERROR
                                                 : IPConnection::DISCONNECT_REASON_SHUTDOWN);
        filled += count;
        silent_ = false;

        std::span<const uint8_t> bytes(buffer.data(), filled);
        if (!connection_.route(*this, bytes)) // no packet can be that short: its end is unknown
            return connection_.lose(*this, IPConnection::DISCONNECT_REASON_ERROR);
        std::copy(bytes.begin(), bytes.end(), buffer.begin());
        filled = bytes.size();
    }
}

void Link::probe() {
    const auto packet = create_packet_header(BROADCAST_UID, PACKET_HEADER_SIZE, FUNCTION_DISCONNECT_PROBE,
                                             connection_.next_sequence_number(), false);
    std::unique_lock lock(close_mutex_);
    while (!closing_.wait_for(lock, connection_.timing.probe_interval, [this] { return closed_; })) {
        lock.unlock();
        if (silent_.exchange(true) && !write(packet))
            return connection_.lose(*this, IPConnection::DISCONNECT_REASON_ERROR);
        lock.lock();
    }
}
