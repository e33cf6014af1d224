#pragma once

#include <functional>

#include <QPushButton>

class PluginBase;

// A second view of a tab's data, in a window that keeps running when the tab is left. Code that feeds both views
// follows started() and stopped() of this object, not the tab's.
class DetachedView : public QObject {
    Q_OBJECT

public:
    struct Options {
        QString button_text;
        QString window_title; // program name and version are appended
        QSize minimum_size, size;
    };

    // make_view is called each time the window is opened.
    DetachedView(PluginBase &tab, const Options &options, std::function<QWidget *()> make_view);
    ~DetachedView() override;

    QPushButton *button() const { return button_; } // opens the window, and is disabled while it is open
    QWidget *view() const { return view_; }         // from make_view; null while the window is closed

signals:
    void started(); // the tab or the window runs
    void stopped(); // neither runs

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
