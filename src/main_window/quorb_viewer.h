#pragma once

#include <QApplication>

// The application object. Exceptions thrown by event handlers go to the crash reporter, and the program continues.
class QuorbViewer : public QApplication {
public:
    QuorbViewer(int &argc, char **argv);

    bool notify(QObject *receiver, QEvent *event) override;
};
