#pragma once

#include <functional>

#include <QDialog>
#include <QPushButton>

#include "widgets/utilities.h"

// A modeless window beside the main window. It is created when first opened, and reused afterwards.
class ToolWindow : public QDialog {
public:
    explicit ToolWindow(QWidget *parent) : QDialog(parent, get_modeless_dialog_flags()) {}

    virtual void refresh() {} // called when the window is opened again
    virtual void set_ipcon_available(bool /*available*/) {}

protected:
    // Calls refresh() when devices have changed: once for a burst of changes, and only while the window is open.
    void follow_inventory();

    // Makes a button and names it after its text. Enter presses it only while it has the focus.
    QPushButton *make_button(const QString &text, const std::function<void()> &clicked);
};
