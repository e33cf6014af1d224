#pragma once

#include <QObject>

class QWidget;

// Adapts the initial size of a window: larger with a large font, but never larger than the screen. Install it on the
// application to cover all windows.
class WindowFilter : public QObject {
public:
    explicit WindowFilter(QObject *watched);

    // For windows whose size was already computed from the font.
    static void keep_size(QWidget *window);

    bool eventFilter(QObject *watched, QEvent *event) override;
};
