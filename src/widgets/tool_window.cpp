#include "widgets/tool_window.h"

#include <QTimer>

#include "core/inventory.h"
#include "widgets/controls.h"

void ToolWindow::follow_inventory() {
    auto *delay = new QTimer(this);
    delay->setSingleShot(true);
    delay->setInterval(100);
    connect(&inventory(), &Inventory::info_changed, delay, [delay] { delay->start(); });
    connect(delay, &QTimer::timeout, this, [this] {
        if (isVisible())
            refresh();
    });
}

QPushButton *ToolWindow::make_button(const QString &text, const std::function<void()> &clicked) {
    auto *button = named(new QPushButton(text));
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, clicked);
    return button;
}
