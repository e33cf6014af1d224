#pragma once

#include <QObject>

class QWidget;

// Lets a window begin in a size that suits the user: larger with a large font, and never larger than the screen.
// Installed on the application, it serves every window.
class WindowFilter : public QObject {
public:
    explicit WindowFilter(QObject *watched);

    // For a window whose size is measured, and so knows the font already.
    static void keep_size(QWidget *window);

    bool eventFilter(QObject *watched, QEvent *event) override;
};
