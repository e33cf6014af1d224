#pragma once

#include <chrono>
#include <vector>

#include <QObject>
#include <QTimer>

#include "bindings/ip_connection.h"
#include "core/host_infos.h"

struct Failure;

// The connection to the daemon as the user sees it. Connects without blocking the GUI thread, authenticates, finds the
// devices, and stops reconnecting if the connection is lost again and again.
class Connection : public QObject {
    Q_OBJECT

public:
    enum class State { disconnected, connecting, connected, pending }; // pending: lost, reconnecting automatically

    Connection();

    IPConnection &ipcon() { return ipcon_; }
    State state() const { return state_; }

    void connect_to(const HostInfo &host);
    void do_disconnect();

signals:
    void state_changed();
    void established(const HostInfo &host); // at the request of the user, not after a reconnect
    void disconnecting();                   // all devices are about to be removed
    void enumerated(const Identity &identity, int enumeration_type);
    void auto_reconnects_changed(int count); // since the user connected
    void failed(const QString &text);

private:
    void connect_error(const Failure &failure);
    void cb_connected(int connect_reason);
    void cb_disconnected();
    void find_devices();
    void do_authenticate();
    enum class Answer { accepted, refused, late, lost };
    void take_answer(Answer answer);
    bool is_open() const;
    void count_auto_reconnects(int count);
    bool is_hopeless();
    void end_connection();
    void set_state(State state);

    HostInfo host_;
    State state_ = State::disconnected;
    int auto_reconnects_ = 0;
    bool was_authenticated_ = false; // since the user connected
    int failures_ = 0;               // consecutive authentication failures
    QTimer retry_;
    std::vector<std::chrono::steady_clock::time_point> disconnect_times_; // the last unexpected ones
    IPConnection ipcon_;                                                  // declared last: its callbacks use the rest
};
