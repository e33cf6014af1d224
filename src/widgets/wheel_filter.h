#pragma once

#include <QObject>

// Lets the mouse wheel change only a control that has the focus, and scroll the window otherwise: users who scroll past
// a combo box don't want to reconfigure a device. Install it on the application to cover all windows.
class WheelFilter : public QObject {
public:
    explicit WheelFilter(QObject *watched);

    bool eventFilter(QObject *watched, QEvent *event) override;
};
