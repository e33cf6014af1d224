#include "bindings/link.h"

#include "bindings/connection_core.h"
#include "bindings/packet.h"

#include <algorithm>

static constexpr int FUNCTION_DISCONNECT_PROBE = 128;

// Slows down callers that keep sending faster than the peer reads. Nothing else gets near the limit.
static constexpr size_t BACKLOG_LIMIT = 65536;
static constexpr std::chrono::milliseconds BACKLOG_PAUSE(100);

Link::Link(ConnectionCore &connection, std::shared_ptr<TcpSocket> socket)
    : connection_(connection), socket_(std::move(socket)) {}

void Link::start() {
    receiver_ = std::thread(&Link::receive, this);
    watcher_ = std::thread(&Link::watch, this);
}

void Link::shut_down() {
    socket_->shut_down();
    std::lock_guard lock(mutex_);
    ended_ = true;
    changed_.notify_all();
}

void Link::close() {
    shut_down();
    for (std::thread *thread : {&receiver_, &watcher_})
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
    std::unique_lock lock(mutex_);
    if (backlog_.size() >= BACKLOG_LIMIT)
        changed_.wait_for(lock, BACKLOG_PAUSE, [this] { return backlog_.size() < BACKLOG_LIMIT || ended_; });
    std::error_code error;
    size_t written = backlog_.empty() ? socket_->write(packet, error) : 0;
    if (written < packet.size()) {
        backlog_.insert(backlog_.end(), packet.begin() + ptrdiff_t(written), packet.end());
        changed_.notify_all();
    }
    return !error && !ended_;
}

// Returns false if the peer takes no data within the probe interval.
bool Link::write_backlog() {
    socket_->wait_for_room(connection_.timing.probe_interval);
    std::lock_guard lock(mutex_);
    std::error_code error;
    size_t written = socket_->write(backlog_, error);
    backlog_.erase(backlog_.begin(), backlog_.begin() + ptrdiff_t(written));
    changed_.notify_all();
    return written > 0;
}

void Link::receive() {
    pthread_setname_np(pthread_self(), "Quorbd-Receiver");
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
        if (!connection_.route(*this, bytes)) // invalid length, so the next packet can't be found
            return connection_.lose(*this, IPConnection::DISCONNECT_REASON_ERROR);
        std::copy(bytes.begin(), bytes.end(), buffer.begin());
        filled = bytes.size();
    }
}

void Link::watch() {
    pthread_setname_np(pthread_self(), "Disconnect-Prob"); // thread names are limited to 15 bytes
    const auto probe = create_packet_header(BROADCAST_UID, PACKET_HEADER_SIZE, FUNCTION_DISCONNECT_PROBE,
                                            connection_.next_sequence_number(), false);
    std::unique_lock lock(mutex_);
    for (;;) {
        bool has_backlog =
            changed_.wait_for(lock, connection_.timing.probe_interval, [this] { return !backlog_.empty() || ended_; });
        if (ended_)
            return;
        lock.unlock();
        if (has_backlog ? !write_backlog() : silent_.exchange(true) && !write(probe))
            return connection_.lose(*this, IPConnection::DISCONNECT_REASON_ERROR);
        lock.lock();
    }
}
