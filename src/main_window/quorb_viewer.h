#pragma once

#include <QApplication>

// The application object. An exception that leaves an event handler goes to the crash reporter, and the program lives
// on.
class QuorbViewer : public QApplication {
public:
    QuorbViewer(int &argc, char **argv);

    bool notify(QObject *receiver, QEvent *event) override;
};
