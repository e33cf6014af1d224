#pragma once

#include <QGroupBox>

#include <nlohmann/json.hpp>

#include "oxa/settings/script_poll.h"

class QFormLayout;
class QLabel;

namespace oxa {

// How the board is connected now, as its scripts tell it.
class NetworkStatus final : public QGroupBox {
    Q_OBJECT

public:
    NetworkStatus(const BoardContext &board, const QString &script);

    void start() { poll_.start(); } // to follow the board
    void stop() { poll_.stop(); }

    void show_record(const nlohmann::json &record);
    void set_connecting(bool connecting); // until then it isn't connected at all

    std::optional<QString> hostname() const; // once it is known

private:
    QLabel *add_value(QFormLayout *form, const QString &label, const QString &name);

    QLabel *status_, *interface_, *ip_, *mask_, *gateway_, *dns_, *hostname_;
    bool connecting_ = false;
    ScriptPoll poll_;
};

} // namespace oxa
