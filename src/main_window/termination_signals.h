#pragma once

#include <functional>

#include <QObject>

// Calls handler in the GUI thread when the process is asked to end: by Ctrl+C, or because its terminal was closed or
// the session ends. The handler receives the name of the signal.
class TerminationSignals : public QObject {
public:
    TerminationSignals(QObject *parent, std::function<void(const char *signal)> handler);
    ~TerminationSignals() override;
};
