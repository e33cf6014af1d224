#include "main_window/connection.h"

#include "bindings/authentication_refused.h"
#include "core/async_call.h"
#include "core/characters.h"
#include "core/deliver.h"

using namespace std::chrono_literals;

// Consecutive authentication failures before the viewer gives up.
static constexpr int FAILURE_LIMIT = 3;

Connection::Connection() {
    retry_.setSingleShot(true);
    retry_.setInterval(1s);
    connect(&retry_, &QTimer::timeout, this, &Connection::do_authenticate);

    const QPointer<QObject> context(this);
    ipcon_.register_callback(IPConnection::CALLBACK_CONNECTED, [this, context](int reason) {
        deliver(context, [this, reason] { cb_connected(reason); });
    });
    ipcon_.register_callback(IPConnection::CALLBACK_DISCONNECTED,
                             [this, context](int) { deliver(context, [this] { cb_disconnected(); }); });
    ipcon_.register_callback(IPConnection::CALLBACK_ENUMERATE, [this, context](const Identity &identity, int type) {
        deliver(context, [this, identity, type] { emit enumerated(identity, type); });
    });
}

void Connection::connect_to(const HostInfo &host) {
    host_ = host;
    was_authenticated_ = false;
    failures_ = 0;
    set_state(State::connecting);
    async_call(
        this, [this, host = host.host.toStdString(), port = host.port] { ipcon_.connect(host, port); }, Ignore(),
        [this](const Failure &failure) { connect_error(failure); });
}

void Connection::connect_error(const Failure &failure) {
    set_state(State::disconnected);
    emit failed("An connection error occurred. Please check host, check port and ensure that Quorb Daemon is "
                "running:\n\n" +
                failure.text());
}

void Connection::cb_connected(int connect_reason) {
    const bool is_auto_reconnect = connect_reason == IPConnection::CONNECT_REASON_AUTO_RECONNECT;
    if (state_ != (is_auto_reconnect ? State::pending : State::connecting))
        return; // the user has disconnected meanwhile
    if (is_auto_reconnect) {
        count_auto_reconnects(auto_reconnects_ + 1);
    } else {
        count_auto_reconnects(0);
        emit established(host_);
    }

    if (!is_open())
        return set_state(State::pending); // already lost again, as the next callback will report
    if (!host_.use_authentication)
        return find_devices();
    if (!is_ascii(host_.secret)) {
        do_disconnect();
        emit failed("Authentication secret cannot contain non-ASCII characters.");
        return;
    }
    if (!is_auto_reconnect)
        set_state(State::connected); // lets the user disconnect; no tabs exist yet that would start too early
    do_authenticate();
}

void Connection::find_devices() {
    set_state(State::connected); // resumes the tabs; earlier, the daemon wouldn't have answered them
    try {
        ipcon_.enumerate();
    } catch (const std::exception &) {
        // already lost again, as the next callback will report
    }
}

void Connection::do_authenticate() {
    const auto ask = [this, secret = host_.secret.toStdString()] {
        try {
            ipcon_.authenticate(secret);
            return Answer::accepted;
        } catch (const AuthenticationRefused &) {
            return Answer::refused;
        } catch (const Error &error) {
            return error.value == Error::NOT_CONNECTED ? Answer::lost : Answer::late;
        }
    };
    async_call(this, ask, [this](Answer answer) { take_answer(answer); }, ReportFailure(), {.queue = "authentication"});
}

void Connection::take_answer(Answer answer) {
    if (answer == Answer::accepted) {
        was_authenticated_ = true;
        failures_ = 0;
        if (is_open()) // otherwise it was lost again, as the next callback will report
            find_devices();
        return;
    }

    // Once a secret has been accepted, only refusals count as failures, not late answers. Before that, lost connections
    // count, too: a daemon without authentication may close the connection at the first request.
    const bool is_refusal = answer == Answer::refused;
    if (is_refusal || !was_authenticated_)
        ++failures_;
    if (failures_ == FAILURE_LIMIT || (is_refusal && !was_authenticated_)) {
        do_disconnect();
        emit failed(QString("Could not authenticate%1. Check secret and ensure authentication for Quorb Daemon is "
                            "enabled.")
                        .arg(was_authenticated_ ? " after auto-reconnect" : ""));
    } else if (answer == Answer::late) {
        retry_.start();
    } // otherwise the connection was lost, and authenticates again after the reconnect
}

bool Connection::is_open() const {
    return ipcon_.get_connection_state() == IPConnection::CONNECTION_STATE_CONNECTED;
}

// Ignores the state of ipcon_, which is "disconnected" until its callback thread starts to reconnect.
void Connection::cb_disconnected() {
    if (state_ == State::disconnected || state_ == State::connecting)
        return; // the user has already disconnected
    if (is_hopeless()) {
        end_connection();
        emit failed("Stopped automatic reconnecting due to multiple connection errors in a row.");
    } else {
        set_state(State::pending);
    }
}

// Returns true at the fourth loss within a second.
bool Connection::is_hopeless() {
    const auto now = std::chrono::steady_clock::now();
    if (disconnect_times_.size() == 3 && now - disconnect_times_.front() < 1s) {
        disconnect_times_.clear();
        return true;
    }
    if (disconnect_times_.size() == 3)
        disconnect_times_.erase(disconnect_times_.begin());
    disconnect_times_.push_back(now);
    return false;
}

void Connection::do_disconnect() {
    count_auto_reconnects(0);
    end_connection();
}

void Connection::end_connection() {
    emit disconnecting();
    async_next_session();
    try {
        ipcon_.disconnect();
    } catch (const std::exception &) {
        // was not connected
    }
    set_state(State::disconnected);
}

void Connection::count_auto_reconnects(int count) {
    auto_reconnects_ = count;
    emit auto_reconnects_changed(count);
}

void Connection::set_state(State state) {
    retry_.stop(); // a pending retry belongs to the previous state
    state_ = state;
    emit state_changed();
}
