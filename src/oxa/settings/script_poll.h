#pragma once

#include <QTimer>

#include "oxa/oxa_tab.h"

namespace oxa {

// Runs a script repeatedly while a page is visible, with a pause of three seconds after each run. Ignores failures,
// since the next run may succeed.
class ScriptPoll final : public QObject {
public:
    ScriptPoll(const BoardContext &board, const QString &script, const QStringList &arguments,
               std::function<void(const QString &output)> on_output);

    void start(); // the first run begins immediately
    void stop();

private:
    void run();

    const BoardContext &board_;
    const QString script_;
    const QStringList arguments_;
    const std::function<void(const QString &)> on_output_;
    QTimer timer_;
    bool active_ = false, running_ = false;
};

} // namespace oxa
