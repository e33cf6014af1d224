#pragma once

#include <functional>

#include <QPushButton>

class PluginBase;

// A second view of what a tab shows, in a window of its own. The window stays alive while the tab is left, so whatever
// feeds both follows started and stopped of this object in place of the tab's.
class DetachedView : public QObject {
    Q_OBJECT

public:
    struct Options {
        QString button_text;
        QString window_title; // the program's name and version follow
        QSize minimum_size, size;
    };

    // make_view is called each time the window is opened.
    DetachedView(PluginBase &tab, const Options &options, std::function<QWidget *()> make_view);
    ~DetachedView() override;

    QPushButton *button() const { return button_; } // opens the window, and is disabled while it is open
    QWidget *view() const { return view_; }         // what make_view made; nothing while the window is closed

signals:
    void started(); // the tab or the window shows something
    void stopped(); // neither does

private:
    class Window;

    void open();
    void closed();
    void set_running(bool running);

    PluginBase &tab_;
    const Options options_;
    const std::function<QWidget *()> make_view_;
    QPushButton *button_;
    Window *window_ = nullptr;
    QWidget *view_ = nullptr;
    bool running_ = false;
};
