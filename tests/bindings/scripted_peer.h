#pragma once

#include <array>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <stdexcept>
#include <string_view>
#include <vector>

using Bytes = std::vector<uint8_t>;

// "01 00 ff", blanks anywhere.
Bytes operator""_hex(const char *text, size_t length);

Bytes operator+(Bytes first, const Bytes &second);

// The answer to a request: its first seven bytes with another length, and the payload.
Bytes answer_to(const Bytes &request, const Bytes &payload = {}, int error_code = 0);

// The other end of a connection, which does exactly what a test says and nothing by itself.
class ScriptedPeer {
public:
    class Session {
    public:
        void send(const Bytes &bytes);
        Bytes receive(); // the next whole packet, or nothing once the client has closed the connection
        void close();
        // Everything that the client sends is lost on the way, until the line is whole again.
        void break_line(bool broken);

    private:
        friend class ScriptedPeer;
        struct State;
        std::shared_ptr<State> state_;
    };

    // Listens on the port; 0 takes a free one. With a backlog of 0 clients soon hang.
    explicit ScriptedPeer(int port = 0, int backlog = 100);
    ~ScriptedPeer();

    int port() const;
    Session accept();

private:
    struct State;
    std::unique_ptr<State> state_;
};

// What handlers on another thread have reported, in order.
template <class T> class Inbox {
public:
    void put(T item) {
        std::lock_guard lock(mutex_);
        items_.push_back(std::move(item));
        filled_.notify_all();
    }

    T take() {
        std::unique_lock lock(mutex_);
        if (!filled_.wait_for(lock, std::chrono::seconds(60), [this] { return !items_.empty(); }))
            throw std::runtime_error("Nothing arrived");
        T item = std::move(items_.front());
        items_.pop_front();
        return item;
    }

    bool empty() {
        std::lock_guard lock(mutex_);
        return items_.empty();
    }

private:
    std::mutex mutex_;
    std::condition_variable filled_;
    std::deque<T> items_;
};
