#pragma once

#include <QGroupBox>

#include <nlohmann/json.hpp>

#include "oxa/settings/script_poll.h"

class QFormLayout;
class QLabel;

namespace oxa {

// The current state of the board's network connection, as printed by the status scripts.
class NetworkStatus final : public QGroupBox {
    Q_OBJECT

public:
    NetworkStatus(const BoardContext &board, const QString &script);

    void start() { poll_.start(); } // updates the status until stop()
    void stop() { poll_.stop(); }

    void show_record(const nlohmann::json &record);
    void set_connecting(bool connecting); // if true, shows "Connecting" instead of what the board answers

    std::optional<QString> hostname() const; // nullopt until it is known

private:
    QLabel *add_value(QFormLayout *form, const QString &label, const QString &name);

    QLabel *status_, *interface_, *ip_, *mask_, *gateway_, *dns_, *hostname_;
    bool connecting_ = false;
    ScriptPoll poll_;
};

} // namespace oxa
