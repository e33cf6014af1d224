#pragma once

#include <QDialog>

// A window beside the main window. It is made when it is first opened, stays open beside the others and is then kept.
class ToolWindow : public QDialog {
public:
#ifdef Q_OS_MACOS
    static constexpr Qt::WindowFlags FLAGS = Qt::Tool; // or it would hide behind the main window
#else
    static constexpr Qt::WindowFlags FLAGS = {};
#endif

    explicit ToolWindow(QWidget *parent) : QDialog(parent, FLAGS) {}

    virtual void refresh() {} // it is opened once more
    virtual void set_ipcon_available(bool /*available*/) {}
};
