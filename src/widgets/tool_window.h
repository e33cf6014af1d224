#pragma once

#include <functional>

#include <QDialog>
#include <QPushButton>

#include "widgets/utilities.h"

// A window beside the main window. It is made when it is first opened, stays open beside the others and is then kept.
class ToolWindow : public QDialog {
public:
    explicit ToolWindow(QWidget *parent) : QDialog(parent, get_modeless_dialog_flags()) {}

    virtual void refresh() {} // it is opened once more
    virtual void set_ipcon_available(bool /*available*/) {}

protected:
    // Refreshes the window when devices have changed: once for a burst of changes, and only while it is open.
    void follow_inventory();

    // Named by its text. Enter presses it only while it has the focus.
    QPushButton *make_button(const QString &text, const std::function<void()> &clicked);
};
