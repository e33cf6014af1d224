#include "oxa/board/session.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <map>
#include <mutex>

#include <QPointer>

#include "core/deliver.h"

namespace oxa {

static const char *name_of(int code) {
    static const std::map<int, const char *> names = {
        {QuorbOXA::ERROR_CODE_SUCCESS, "E_SUCCESS"},
        {QuorbOXA::ERROR_CODE_UNKNOWN_ERROR, "E_UNKNOWN_ERROR"},
        {QuorbOXA::ERROR_CODE_INVALID_OPERATION, "E_INVALID_OPERATION"},
        {QuorbOXA::ERROR_CODE_OPERATION_ABORTED, "E_OPERATION_ABORTED"},
        {QuorbOXA::ERROR_CODE_INTERNAL_ERROR, "E_INTERNAL_ERROR"},
        {QuorbOXA::ERROR_CODE_UNKNOWN_SESSION_ID, "E_UNKNOWN_SESSION_ID"},
        {QuorbOXA::ERROR_CODE_NO_FREE_SESSION_ID, "E_NO_FREE_SESSION_ID"},
        {QuorbOXA::ERROR_CODE_UNKNOWN_OBJECT_ID, "E_UNKNOWN_OBJECT_ID"},
        {QuorbOXA::ERROR_CODE_NO_FREE_OBJECT_ID, "E_NO_FREE_OBJECT_ID"},
        {QuorbOXA::ERROR_CODE_OBJECT_IS_LOCKED, "E_OBJECT_IS_LOCKED"},
        {QuorbOXA::ERROR_CODE_NO_MORE_DATA, "E_NO_MORE_DATA"},
        {QuorbOXA::ERROR_CODE_WRONG_LIST_ITEM_TYPE, "E_WRONG_LIST_ITEM_TYPE"},
        {QuorbOXA::ERROR_CODE_PROGRAM_IS_PURGED, "E_PROGRAM_IS_PURGED"},
        {QuorbOXA::ERROR_CODE_INVALID_PARAMETER, "E_INVALID_PARAMETER"},
        {QuorbOXA::ERROR_CODE_NO_FREE_MEMORY, "E_NO_FREE_MEMORY"},
        {QuorbOXA::ERROR_CODE_NO_FREE_SPACE, "E_NO_FREE_SPACE"},
        {QuorbOXA::ERROR_CODE_ACCESS_DENIED, "E_ACCESS_DENIED"},
        {QuorbOXA::ERROR_CODE_ALREADY_EXISTS, "E_ALREADY_EXISTS"},
        {QuorbOXA::ERROR_CODE_DOES_NOT_EXIST, "E_DOES_NOT_EXIST"},
        {QuorbOXA::ERROR_CODE_INTERRUPTED, "E_INTERRUPTED"},
        {QuorbOXA::ERROR_CODE_IS_DIRECTORY, "E_IS_DIRECTORY"},
        {QuorbOXA::ERROR_CODE_NOT_A_DIRECTORY, "E_NOT_A_DIRECTORY"},
        {QuorbOXA::ERROR_CODE_WOULD_BLOCK, "E_WOULD_BLOCK"},
        {QuorbOXA::ERROR_CODE_OVERFLOW, "E_OVERFLOW"},
        {QuorbOXA::ERROR_CODE_BAD_FILE_DESCRIPTOR, "E_BAD_FILE_DESCRIPTOR"},
        {QuorbOXA::ERROR_CODE_OUT_OF_RANGE, "E_OUT_OF_RANGE"},
        {QuorbOXA::ERROR_CODE_NAME_TOO_LONG, "E_NAME_TOO_LONG"},
        {QuorbOXA::ERROR_CODE_INVALID_SEEK, "E_INVALID_SEEK"},
        {QuorbOXA::ERROR_CODE_NOT_SUPPORTED, "E_NOT_SUPPORTED"},
        {QuorbOXA::ERROR_CODE_TOO_MANY_OPEN_FILES, "E_TOO_MANY_OPEN_FILES"},
    };
    const auto name = names.find(code);
    return name == names.end() ? "<unknown>" : name->second;
}

BoardError::BoardError(const QString &message, int code)
    : std::runtime_error(QString("%1: %2 (%3)").arg(message, name_of(code), QString::number(code)).toStdString()),
      code(code) {}

namespace {

// Passes each report to its listeners. Shared by all sessions, since a device has only one handler per callback.
class Reports : public std::enable_shared_from_this<Reports> {
public:
    using Note = std::function<bool(const Report &)>;

    void take(Topic topic, std::uint16_t object_id, const Report &report) {
        bool of_interest = false;
        {
            const std::lock_guard lock(mutex_);
            const auto [first, last] = notes_.equal_range({topic, object_id});
            for (auto note = first; note != last; ++note)
                of_interest |= note->second(report);
        }
        if (of_interest)
            changed_.notify_all();
    }

    std::shared_ptr<void> listen(Topic topic, std::uint16_t object_id, Note note) {
        const std::lock_guard lock(mutex_);
        const auto place = notes_.emplace(std::pair(topic, object_id), std::move(note));
        return std::shared_ptr<void>(nullptr,
                                     [reports = shared_from_this(), place](void *) { reports->forget(place); });
    }

    bool wait(std::chrono::milliseconds time_limit, const std::function<bool()> &condition,
              const std::stop_token &stop) {
        // Destroyed after the lock is released: its destructor waits for the function, which needs the mutex.
        const std::stop_callback wake(stop, [this] {
            const std::lock_guard lock(mutex_);
            changed_.notify_all();
        });
        std::unique_lock lock(mutex_);
        bool came_true = false;
        changed_.wait_for(lock, time_limit, [&] {
            came_true = condition();
            return came_true || ended_ || stop.stop_requested();
        });
        return came_true;
    }

    void end() {
        {
            const std::lock_guard lock(mutex_);
            ended_ = true;
        }
        changed_.notify_all();
    }

private:
    using Notes = std::multimap<std::pair<Topic, std::uint16_t>, Note>;

    // Destroys the note outside the lock, since it may hold the last copy of something.
    void forget(Notes::iterator place) {
        std::unique_lock lock(mutex_);
        const auto note = notes_.extract(place);
        lock.unlock();
    }

    std::mutex mutex_;
    std::condition_variable changed_;
    Notes notes_;
    bool ended_ = false;
};

} // namespace

struct Session::Board {
    Board(const QuorbOXA &device, std::function<void()> on_time_out)
        : device(device), on_time_out(std::move(on_time_out)) {
        const auto reports = this->reports;
        device.register_callback(QuorbOXA::CALLBACK_ASYNC_FILE_READ,
                                 [reports](int id, int code, const std::array<std::uint8_t, 60> &data, int length) {
                                     const std::size_t size = std::min(std::size_t(length), data.size());
                                     reports->take(Topic::read, id, {code, int(size), std::span(data).first(size)});
                                 });
        device.register_callback(QuorbOXA::CALLBACK_ASYNC_FILE_WRITE, [reports](int id, int code, int length) {
            reports->take(Topic::written, id, {code, length});
        });
        device.register_callback(QuorbOXA::CALLBACK_FILE_EVENTS_OCCURRED,
                                 [reports](int id, int) { reports->take(Topic::change, id, {}); });
        device.register_callback(QuorbOXA::CALLBACK_PROCESS_STATE_CHANGED,
                                 [reports](int id, int, std::uint64_t, int) { reports->take(Topic::change, id, {}); });
        for (const auto callback :
             {QuorbOXA::CALLBACK_PROGRAM_SCHEDULER_STATE_CHANGED, QuorbOXA::CALLBACK_PROGRAM_PROCESS_SPAWNED})
            device.register_callback(callback, [reports](int id) { reports->take(Topic::change, id, {}); });
    }
    ~Board() { end(); }

    // Runs only once: when the last copy is destroyed, the callbacks may already belong to the next session.
    bool end() const {
        if (ended.exchange(true))
            return false;
        device.clear_callbacks();
        reports->end();
        return true;
    }

    const QuorbOXA device;
    const std::function<void()> on_time_out;
    const std::shared_ptr<Reports> reports = std::make_shared<Reports>();
    mutable std::atomic<bool> ended = false;
};

struct Session::Opened {
    explicit Opened(std::shared_ptr<const Board> board) : board(std::move(board)) {
        const auto answer = this->board->device.create_session(LIFETIME);
        if (answer.error_code != QuorbOXA::ERROR_CODE_SUCCESS)
            throw BoardError("Could not create session", answer.error_code);
        id = answer.session_id;
    }
    ~Opened() { close(); }

    void close() const noexcept {
        if (closed.exchange(true))
            return;
        try {
            board->device.expire_session_unchecked(id);
        } catch (const std::exception &) { // the board then drops the session by itself
        }
    }

    static constexpr int LIFETIME = 60; // in seconds

    const std::shared_ptr<const Board> board;
    std::uint16_t id;
    mutable std::atomic<bool> closed = false; // the board has dropped the session, or will
};

Session::Session(const QuorbOXA &board, std::function<void()> on_time_out)
    : Session(std::make_shared<const Board>(board, std::move(on_time_out))) {}

Session::Session(std::shared_ptr<const Board> board) {
    try {
        opened_ = std::make_shared<const Opened>(board);
    } catch (const Error &) {
        if (board->on_time_out && !board->ended)
            board->on_time_out();
        throw;
    }
}

Session Session::fresh() const {
    return retry([this] {
        board();
        return Session(opened_->board);
    });
}

bool Session::keep_alive() const {
    const int code = ask(&QuorbOXA::keep_session_alive, id(), Opened::LIFETIME);
    return code != QuorbOXA::ERROR_CODE_UNKNOWN_SESSION_ID; // other errors don't matter here
}

void Session::expire() const {
    if (opened_->board->end())
        opened_->close();
}

bool Session::has_ended() const {
    return opened_->board->ended || opened_->closed;
}

std::shared_ptr<void> Session::listen(Topic topic, std::uint16_t object_id,
                                      std::function<bool(const Report &)> note) const {
    return opened_->board->reports->listen(topic, object_id, std::move(note));
}

bool Session::wait(std::chrono::milliseconds time_limit, const std::function<bool()> &condition,
                   const std::stop_token &stop) const {
    const bool came_true = opened_->board->reports->wait(time_limit, condition, stop);
    board();
    return came_true;
}

const QuorbOXA &Session::board() const {
    if (opened_->board->ended)
        throw SessionEnded();
    return opened_->board->device;
}

std::uint16_t Session::id() const {
    return opened_->id;
}

void Session::count_time_out() const {
    if (opened_->board->on_time_out && !opened_->board->ended)
        opened_->board->on_time_out();
}

void Session::refuse(const QString &message, int code) const {
    if (code != QuorbOXA::ERROR_CODE_UNKNOWN_SESSION_ID)
        throw BoardError(message, code);
    opened_->closed = true;
    throw SessionEnded();
}

void Session::pause(const Error &error) const {
    const std::chrono::seconds time(error.value == Error::TIMEOUT ? 0 : 1); // no extra delay after a time-out
    wait(time, [] { return false; }, job_token());
}

void Session::release(std::uint16_t object_id) const noexcept {
    if (object_id == 0 || opened_->board->ended)
        return;
    try {
        send(&QuorbOXA::release_object_unchecked, object_id, id());
    } catch (const std::exception &) { // already counted; the board drops the reference with the session
    }
}

Object::Object(const Session &session, std::uint16_t id) : reference_(std::make_shared<const Reference>(session, id)) {}

Object::Reference::~Reference() {
    session.release(id);
}

std::shared_ptr<void> Object::on_change(QObject *context, std::function<void()> f) const {
    struct Listener {
        std::function<void()> f;
        bool active = true; // GUI thread only
    };
    const auto listener = std::make_shared<Listener>(std::move(f));
    auto reports = session().listen(Topic::change, id(), [context = QPointer(context), listener](const Report &) {
        deliver(context, [listener] {
            if (listener->active)
                listener->f();
        });
        return true;
    });
    return std::shared_ptr<void>(nullptr, [listener, reports = std::move(reports)](void *) mutable {
        listener->active = false;
        reports.reset();
    });
}

SessionKeeper::SessionKeeper(const Session &session, std::chrono::milliseconds interval,
                             std::chrono::milliseconds time_out)
    : session_(session),
      time_out_(time_out),
      keep_alive_(
          nullptr, [session] { return session.keep_alive(); },
          [this](bool is_known) {
              last_answer_ = std::chrono::steady_clock::now();
              if (!is_known)
                  give_up();
          },
          [this] { miss(); }) {
    keep_alive_.set_period(int(interval.count()));
}

SessionKeeper::~SessionKeeper() {
    session_.expire();
}

void SessionKeeper::miss() {
    if (std::chrono::steady_clock::now() - last_answer_ > time_out_)
        give_up();
}

void SessionKeeper::give_up() {
    keep_alive_.set_period(0);
    emit lost();
}

} // namespace oxa
