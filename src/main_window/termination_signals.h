#pragma once

#include <functional>

#include <QObject>

// Calls the handler in the GUI thread when the process is asked to end: Ctrl+C in a terminal, the end of the
// terminal, or that of the session.
class TerminationSignals : public QObject {
public:
    TerminationSignals(QObject *parent, std::function<void()> handler);
    ~TerminationSignals() override;
};
