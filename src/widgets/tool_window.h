#pragma once

#include <QDialog>

#include "widgets/utilities.h"

// A window beside the main window. It is made when it is first opened, stays open beside the others and is then kept.
class ToolWindow : public QDialog {
public:
    explicit ToolWindow(QWidget *parent) : QDialog(parent, get_modeless_dialog_flags()) {}

    virtual void refresh() {} // it is opened once more
    virtual void set_ipcon_available(bool /*available*/) {}
};
