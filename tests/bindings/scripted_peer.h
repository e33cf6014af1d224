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

// Hexadecimal digits with spaces anywhere, such as "01 00 ff".
Bytes operator""_hex(const char *text, size_t length);

Bytes operator+(Bytes first, const Bytes &second);

// Returns the answer to a request: the request's header with a new length and error code, followed by payload.
Bytes answer_to(const Bytes &request, const Bytes &payload = {}, int error_code = 0);

// The other end of a connection. Does only what the test tells it to.
class ScriptedPeer {
public:
    class Session {
    public:
        void send(const Bytes &bytes);
        Bytes receive(); // the next complete packet, empty once the client has closed the connection
        void close();
        // While broken, everything that the client sends is lost. Returns false if the kernel forbids it.
        bool break_line(bool broken);

    private:
        friend class ScriptedPeer;
        struct State;
        std::shared_ptr<State> state_;
    };

    // Port 0 selects a free one. With a backlog of 0, connection attempts soon hang.
    explicit ScriptedPeer(int port = 0, int backlog = 100);
    ~ScriptedPeer();

    int port() const;
    Session accept();

private:
    struct State;
    std::unique_ptr<State> state_;
};

// Queue of the items that handlers on other threads have reported.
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
