#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <stdexcept>
#include <stop_token>
#include <type_traits>

#include <QObject>
#include <QString>

#include "bindings/quorb_oxa.h"
#include "core/callback_emulator.h"
#include "core/failure.h"
#include "core/job.h"

// The OXA Quorb represents strings, files, processes and programs as reference-counted objects. Every request blocks
// until the board has answered, so make requests in jobs only (core/job.h):
//
//     run_job(
//         this, [session = session_] { return read_text_file(session, "/etc/hostname"); },
//         [this](const QString &name) { label_->setText(name); },
//         [this](const Failure &failure) { label_->setText(failure.text()); });
//
// In the GUI thread, only start jobs, copy and destroy handles, and call on_change() and expire(). None of these waits
// for an answer.
namespace oxa {

constexpr int ROOT = 0, USER = 1000; // owners of files and processes; each has a group of the same number

// The board refused a request: "Could not open file object: E_DOES_NOT_EXIST (133)"
class BoardError : public std::runtime_error {
public:
    BoardError(const QString &message, int code);

    const int code; // QuorbOXA::ERROR_CODE_...
};

// Thrown by every request after the end of the session, also if the board has restarted and no longer knows it. Don't
// show it to the user: a new tab is about to replace this one.
class SessionEnded : public Error {
public:
    SessionEnded() : Error(NOT_CONNECTED, "The session with the board has ended") {}
};

// Returns the exception behind a failure if it is of class E: failure_as<BoardError>(failure)
template <class E> std::optional<E> failure_as(const Failure &failure) {
    try {
        std::rethrow_exception(failure.exception);
    } catch (const E &error) {
        return error;
    } catch (...) {
        return {};
    }
}

// A callback from the board about one of its objects. Only transfers set the fields. An error code ends the transfer.
enum class Topic { read, written, change };
struct Report {
    int code = 0;
    int length = 0;
    std::span<const std::uint8_t> data = {}; // valid during the callback only
};

class Object;

// A session on the board. It owns all references to objects there. A cheap handle, like a device: copy it into jobs and
// objects. Any thread may use it.
class Session {
public:
    // Opens a session. on_time_out is called, on any thread, for each request that fails with a protocol Error.
    explicit Session(const QuorbOXA &board, std::function<void()> on_time_out = {});

    // Opens another session with the same board, for less than a minute, since nothing keeps it alive. It ends with its
    // last copy. The board then releases all its objects, even one whose id was lost with the answer.
    Session fresh() const;

    // Returns whether the session still exists. It expires a minute after the last keep_alive(), or when the board
    // restarts.
    bool keep_alive() const;

    // Ends this session and those from fresh(). The board then releases their objects, so handles no longer do.
    void expire() const;
    bool has_ended() const; // by expire(), or because a request has failed with UNKNOWN_SESSION_ID

    // Calls a function of the board and returns its answer. If the function takes the session's id last, it is added
    // here. Throws BoardError with the message if the board refuses. Retries after time-outs and lost connections, as
    // long as the session lives. Throws JobStopped if the job was stopped.
    template <class Function, class... Arguments>
    auto call(const QString &message, Function function, const Arguments &...arguments) const;
    // Like call(), but returns the object in the answer, for functions that answer with one.
    template <class Function, class... Arguments>
    Object get(const QString &message, Function function, const Arguments &...arguments) const;
    // Like call() without retries, for a function that must not run twice. After an Error, it may still have run.
    template <class Function, class... Arguments>
    auto call_once(const QString &message, Function function, const Arguments &...arguments) const;

    // Calls f, and retries it after time-outs and lost connections, as long as the session lives.
    template <class F> auto retry(F f) const;
    // Like retry(f), for an f that must not run twice: before a retry, find() checks whether f has succeeded after
    // all. It returns an optional with the result of f, or a bool if f returns nothing.
    template <class F, class Find> auto retry(F f, Find find) const;

    // Calls a function that has no answer.
    template <class Function, class... Arguments> void send(Function function, const Arguments &...arguments) const {
        ask(function, arguments...);
    }
    // Calls note with each report about an object, on the connection's callback thread, until the result is destroyed.
    // note should only store the report, and return whether wait() has to check its condition. It must not make
    // requests or destroy the last copy of a handle.
    std::shared_ptr<void> listen(Topic topic, std::uint16_t object_id, std::function<bool(const Report &)> note) const;
    // Blocks until condition is true, the time is up or a stop is requested. Returns whether it is true. condition may
    // read what notes have stored.
    bool wait(std::chrono::milliseconds time_limit, const std::function<bool()> &condition,
              const std::stop_token &stop = {}) const;

private:
    friend class Object;
    struct Board;
    struct Opened;

    explicit Session(std::shared_ptr<const Board> board);
    const QuorbOXA &board() const; // throws SessionEnded after the end
    std::uint16_t id() const;
    void count_time_out() const;
    [[noreturn]] void refuse(const QString &message, int code) const;
    void pause(const Error &error) const; // before a retry
    template <class Function, class... Arguments> auto ask(Function function, const Arguments &...arguments) const;
    void release(std::uint16_t object_id) const noexcept;

    static int code_of(std::uint8_t answer) { return answer; }
    template <class Answer> static int code_of(const Answer &answer) { return answer.error_code; }

    std::shared_ptr<const Opened> opened_;
};

// A reference to an object on the board. Copy it freely: destroying the last copy releases the object, on any thread
// and without waiting.
class Object {
public:
    // Takes over the reference in an answer. The id 0 stands for no object.
    Object(const Session &session, std::uint16_t id);

    std::uint16_t id() const { return reference_->id; }
    const Session &session() const { return reference_->session; }

    // GUI thread only. Calls f at each change of this process, program or file, until the result is destroyed.
    std::shared_ptr<void> on_change(QObject *context, std::function<void()> f) const;

protected:
    // For functions whose first argument is the object's id. It also replaces %1 in the message.
    template <class Function, class... Arguments>
    auto call(const char *message, Function function, const Arguments &...arguments) const {
        return session().call(QString(message).arg(id()), function, id(), arguments...);
    }
    template <class Function, class... Arguments>
    Object get(const char *message, Function function, const Arguments &...arguments) const {
        return session().get(QString(message).arg(id()), function, id(), arguments...);
    }
    template <class Function, class... Arguments>
    auto call_once(const char *message, Function function, const Arguments &...arguments) const {
        return session().call_once(QString(message).arg(id()), function, id(), arguments...);
    }

private:
    struct Reference {
        const Session session;
        const std::uint16_t id;
        ~Reference();
    };

    std::shared_ptr<const Reference> reference_;
};

// Keeps a session alive, and ends it in the destructor. GUI thread only.
class SessionKeeper : public QObject {
    Q_OBJECT

public:
    explicit SessionKeeper(const Session &session, std::chrono::milliseconds interval = std::chrono::seconds(5),
                           std::chrono::milliseconds time_out = std::chrono::seconds(50));
    ~SessionKeeper() override;

signals:
    void lost(); // no answer within time_out, or the board has forgotten the session

private:
    void miss();
    void give_up();

    const Session session_;
    const std::chrono::milliseconds time_out_;
    std::chrono::steady_clock::time_point last_answer_ = std::chrono::steady_clock::now();
    CallbackEmulator keep_alive_;
};

template <class Function, class... Arguments>
auto Session::ask(Function function, const Arguments &...arguments) const {
    const QuorbOXA &board = this->board();
    try {
        if constexpr (std::is_invocable_v<Function, const QuorbOXA &, const Arguments &...>)
            return std::invoke(function, board, arguments...);
        else
            return std::invoke(function, board, arguments..., id());
    } catch (const Error &) {
        count_time_out();
        throw;
    }
}

template <class F> auto Session::retry(F f) const {
    for (;;) {
        check_job();
        try {
            return f();
        } catch (const SessionEnded &) {
            throw;
        } catch (const Error &error) {
            if (error.value != Error::TIMEOUT && error.value != Error::NOT_CONNECTED)
                throw;
            pause(error);
        }
    }
}

template <class F, class Find> auto Session::retry(F f, Find find) const {
    return retry([&, is_first = true]() mutable -> std::invoke_result_t<F> {
        if (!std::exchange(is_first, false)) {
            if (const auto found = find()) {
                if constexpr (std::is_void_v<std::invoke_result_t<F>>)
                    return;
                else
                    return *found;
            }
        }
        return f();
    });
}

template <class Function, class... Arguments>
auto Session::call_once(const QString &message, Function function, const Arguments &...arguments) const {
    const auto answer = ask(function, arguments...);
    if (const int code = code_of(answer); code != QuorbOXA::ERROR_CODE_SUCCESS)
        refuse(message, code);
    return answer;
}

template <class Function, class... Arguments>
auto Session::call(const QString &message, Function function, const Arguments &...arguments) const {
    return retry([&] { return call_once(message, function, arguments...); });
}

template <class Function, class... Arguments>
Object Session::get(const QString &message, Function function, const Arguments &...arguments) const {
    return Object(*this, std::get<1>(call(message, function, arguments...).as_tuple()));
}

} // namespace oxa
