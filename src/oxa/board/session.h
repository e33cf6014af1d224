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

// The OXA Quorb keeps strings, files, processes and programs as objects, and counts who refers to them. Whatever is
// asked of it blocks until it is done, so all of this belongs into jobs (core/job.h):
//
//     run_job(
//         this, [session = session_] { return read_text_file(session, "/etc/hostname"); },
//         [this](const QString &name) { label_->setText(name); },
//         [this](const Failure &failure) { label_->setText(failure.text()); });
//
// In the GUI thread one starts jobs, copies and drops handles, listens with on_change() and ends with expire(). None of
// these waits for an answer.
namespace oxa {

constexpr int ROOT = 0, USER = 1000; // owners of files and processes; each has a group of the same number

// The board refused a request: "Could not open file object: E_DOES_NOT_EXIST (133)"
class BoardError : public std::runtime_error {
public:
    BoardError(const QString &message, int code);

    const int code; // QuorbOXA::ERROR_CODE_...
};

// What every request throws after the end of the session, also if the board has restarted and knows it no more. A new
// tab is about to take the place of this one then, and the user needs no other message.
class SessionEnded : public Error {
public:
    SessionEnded() : Error(NOT_CONNECTED, "The session with the board has ended") {}
};

// The exception behind a failure, if it is of this class: failure_as<BoardError>(failure)
template <class E> std::optional<E> failure_as(const Failure &failure) {
    try {
        std::rethrow_exception(failure.exception);
    } catch (const E &error) {
        return error;
    } catch (...) {
        return {};
    }
}

// What the board tells by itself of an object. Data belongs to a transfer, which may also end with a code.
enum class Topic { read, written, change };
struct Report {
    int code = 0;
    int length = 0;
    std::span<const std::uint8_t> data = {};
};

class Object;

// What this program holds on the board. A session is a cheap handle, like a device: copy it into jobs and objects. Any
// thread may use it. After its end every request throws SessionEnded.
class Session {
public:
    // Opens one. on_time_out is called on any thread when the board doesn't answer.
    explicit Session(const QuorbOXA &board, std::function<void()> on_time_out = {});

    // Another one with the same board, for less than a minute. It ends with its last copy, and so does whatever it
    // still holds there, even if the answer with its id was lost.
    Session fresh() const;

    // The board forgets a session that it hasn't heard of for a minute, and every one when it restarts. Returns whether
    // it still knows this one.
    bool keep_alive() const;

    // Ends this session and the fresh ones. From now on nothing is asked or released any more.
    void expire() const;
    bool has_ended() const; // by expire(), or because the board has told that it doesn't know it

    // Calls a function of the board and returns its answer. Where it takes the session's id last, that is added here.
    // Throws BoardError with the message if the board refuses. A late or lost answer is asked for again, as long as the
    // session lives. A job that was stopped ends here.
    template <class Function, class... Arguments>
    auto call(const QString &message, Function function, const Arguments &...arguments) const;
    // The same for a function that answers with one object.
    template <class Function, class... Arguments>
    Object get(const QString &message, Function function, const Arguments &...arguments) const;
    // For what must not be done twice: throws Error when the answer is late, though the board may have done it.
    template <class Function, class... Arguments>
    auto call_once(const QString &message, Function function, const Arguments &...arguments) const;

    // Tries f again after each such Error, as long as the session lives.
    template <class F> auto insist(F f) const;
    // The same for an f that must not be done twice. After an Error, find() looks for what it has done: it returns an
    // optional with the result, or whether there is one.
    template <class F, class Find> auto insist(F f, Find find) const;

    // Calls a function that has no answer.
    template <class Function, class... Arguments> void send(Function function, const Arguments &...arguments) const {
        ask(function, arguments...);
    }
    // What some of them lead to: reports. Until the result dies, each is given to note on the connection's callback
    // thread. It writes the report down and returns whether wait() should have a look; it never asks the board for
    // anything, and never drops the last copy of a handle.
    std::shared_ptr<void> listen(Topic topic, std::uint16_t object_id, std::function<bool(const Report &)> note) const;
    // Until a condition on what notes have written holds. Returns whether it does.
    bool wait(std::chrono::milliseconds time_limit, const std::function<bool()> &condition,
              const std::stop_token &stop = {}) const;

private:
    friend class Object;
    struct Board;
    struct Opened;

    explicit Session(std::shared_ptr<const Board> board);
    const QuorbOXA &board() const; // throws after the end
    std::uint16_t id() const;
    void count_time_out() const;
    [[noreturn]] void refuse(const QString &message, int code) const;
    void pause(const Error &error) const; // between two tries
    template <class Function, class... Arguments> auto ask(Function function, const Arguments &...arguments) const;
    void release(std::uint16_t object_id) const noexcept;

    static int code_of(std::uint8_t answer) { return answer; }
    template <class Answer> static int code_of(const Answer &answer) { return answer.error_code; }

    std::shared_ptr<const Opened> opened_;
};

// One reference to an object of the board. Copy it freely: the last copy gives the reference back, on any thread and
// without waiting.
class Object {
public:
    // Takes over the reference that came with an answer. The id 0 stands for nothing.
    Object(const Session &session, std::uint16_t id);

    std::uint16_t id() const { return reference_->id; }
    const Session &session() const { return reference_->session; }

    // GUI thread only: runs f there whenever the board tells of a change of this process, program or file, until the
    // result dies.
    std::shared_ptr<void> on_change(QObject *context, std::function<void()> f) const;

protected:
    // For functions that take the object's id first, which also stands for %1 in the message.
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

// Keeps a session open as long as it lives itself, and ends it then. GUI thread only.
class SessionKeeper : public QObject {
    Q_OBJECT

public:
    explicit SessionKeeper(const Session &session, std::chrono::milliseconds interval = std::chrono::seconds(5),
                           std::chrono::milliseconds patience = std::chrono::seconds(50));
    ~SessionKeeper() override;

signals:
    void lost(); // no answer for longer than the patience, or the board has forgotten the session

private:
    void miss();
    void give_up();

    const Session session_;
    const std::chrono::milliseconds patience_;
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

template <class F> auto Session::insist(F f) const {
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

template <class F, class Find> auto Session::insist(F f, Find find) const {
    return insist([&, is_first = true]() mutable -> std::invoke_result_t<F> {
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
    return insist([&] { return call_once(message, function, arguments...); });
}

template <class Function, class... Arguments>
Object Session::get(const QString &message, Function function, const Arguments &...arguments) const {
    return Object(*this, std::get<1>(call(message, function, arguments...).as_tuple()));
}

} // namespace oxa
