#include "main_window/connection.h"

#include <algorithm>

#include "core/async_call.h"
#include "core/deliver.h"

using namespace std::chrono_literals;

Connection::Connection() {
    const QPointer<QObject> context(this);
    ipcon_.register_callback(IPConnection::CALLBACK_CONNECTED, [this, context](int reason) {
        deliver(context, [this, reason] { cb_connected(reason); });
    });
    ipcon_.register_callback(IPConnection::CALLBACK_DISCONNECTED, [this, context](int reason) {
        deliver(context, [this, reason] { cb_disconnected(reason); });
    });
    ipcon_.register_callback(IPConnection::CALLBACK_ENUMERATE, [this, context](const Identity &identity, int type) {
        deliver(context, [this, identity, type] { emit enumerated(identity, type); });
    });
}

void Connection::connect_to(const HostInfo &host) {
    host_ = host;
    set_state(State::connecting);
    async_call(
        this, [this, host = host.host.toStdString(), port = host.port] { ipcon_.connect(host, port); }, Ignore(),
        [this](const Failure &failure) { connect_error(failure); });
}

void Connection::connect_error(const Failure &failure) {
    update_state();
    emit failed("An connection error occurred. Please check host, check port and ensure that Quorb Daemon is "
                "running:\n\n" +
                failure.text());
}

void Connection::cb_connected(int connect_reason) {
    const bool is_auto_reconnect = connect_reason == IPConnection::CONNECT_REASON_AUTO_RECONNECT;
    if (is_auto_reconnect) {
        count_auto_reconnects(auto_reconnects_ + 1);
    } else {
        count_auto_reconnects(0);
        ipcon_.set_auto_reconnect(true);
        emit established(host_);
    }

    // It may have been lost or closed while this was waiting for its turn.
    const bool is_connected = ipcon_.get_connection_state() == IPConnection::CONNECTION_STATE_CONNECTED;
    if (is_connected && !do_authenticate(is_auto_reconnect))
        return;
    update_state(); // the tabs go on, and the daemon listens to them only now
    if (state_ != State::connected)
        return;
    try {
        ipcon_.enumerate();
    } catch (const std::exception &) {
        update_state();
    }
}

bool Connection::do_authenticate(bool is_auto_reconnect) {
    if (!host_.use_authentication)
        return true;
    if (std::ranges::any_of(host_.secret, [](QChar c) { return c.unicode() > 127; })) {
        do_disconnect();
        emit failed("Authentication secret cannot contain non-ASCII characters.");
        return false;
    }

    // The daemon answers a wrong secret by closing the connection; connecting again would not help.
    ipcon_.set_auto_reconnect(false);
    try {
        ipcon_.authenticate(host_.secret.toStdString());
    } catch (const std::exception &) {
        do_disconnect();
        emit failed(QString("Could not authenticate%1. Check secret and ensure authentication for Quorb Daemon is "
                            "enabled.")
                        .arg(is_auto_reconnect ? " after auto-reconnect" : ""));
        return false;
    }
    ipcon_.set_auto_reconnect(true);
    return true;
}

void Connection::cb_disconnected(int disconnect_reason) {
    if (state_ == State::connecting)
        return; // the end of the connection before
    emit lost();
    if (disconnect_reason == IPConnection::DISCONNECT_REASON_REQUEST)
        count_auto_reconnects(0);
    if (disconnect_reason == IPConnection::DISCONNECT_REASON_REQUEST || !ipcon_.get_auto_reconnect()) {
        update_state();
    } else if (is_hopeless()) {
        do_disconnect();
        emit failed("Stopped automatic reconnecting due to multiple connection errors in a row.");
    } else if (ipcon_.get_connection_state() != IPConnection::CONNECTION_STATE_DISCONNECTED) {
        set_state(State::pending); // even if it is connected again: that is the next callback
    }
}

// Four losses within a second.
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
    emit disconnecting();
    async_next_session();
    try {
        ipcon_.disconnect();
    } catch (const std::exception &) {
        // was not connected
    }
    update_state();
}

void Connection::count_auto_reconnects(int count) {
    auto_reconnects_ = count;
    emit auto_reconnects_changed(count);
}

void Connection::update_state() {
    switch (ipcon_.get_connection_state()) {
    case IPConnection::CONNECTION_STATE_CONNECTED:
        return set_state(State::connected);
    case IPConnection::CONNECTION_STATE_PENDING:
        return set_state(State::pending);
    default:
        return set_state(State::disconnected);
    }
}

void Connection::set_state(State state) {
    state_ = state;
    emit state_changed();
}
