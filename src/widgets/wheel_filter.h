#pragma once

#include <QObject>

// Lets the wheel scroll the window, and change only the control that has the focus: who scrolls past a selector doesn't
// mean to configure a device. Installed on the application, it serves every window.
class WheelFilter : public QObject {
public:
    explicit WheelFilter(QObject *watched);

    bool eventFilter(QObject *watched, QEvent *event) override;
};
