#pragma once

#include <QTimer>

#include "oxa/oxa_tab.h"

namespace oxa {

// Runs a script again and again while a page is seen, each time three seconds after it has ended. A failed run shows
// nothing: the next one may succeed.
class ScriptPoll final : public QObject {
public:
    ScriptPoll(const BoardContext &board, const QString &script, const QStringList &arguments,
               std::function<void(const QString &output)> on_output);

    void start(); // with a run at once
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
