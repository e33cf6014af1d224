#pragma once

#include <functional>

#include <QObject>

// Calls the handler in the GUI thread when the process is asked to end: Ctrl+C in a terminal, the end of the
// terminal, or that of the session. It gets the signal's name.
class TerminationSignals : public QObject {
public:
    TerminationSignals(QObject *parent, std::function<void(const char *signal)> handler);
    ~TerminationSignals() override;
};
