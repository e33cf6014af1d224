#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include <QIcon>
#include <QPointer>

#include "widgets/long_tab_widget.h"

class DeviceInfo;

class IconButton : public QWidget {
    Q_OBJECT

public:
    IconButton(const QIcon &normal_icon, const QIcon &hover_icon, QWidget *parent = nullptr);

    QSize sizeHint() const override { return {16, 16}; }

signals:
    void clicked();

protected:
    void paintEvent(QPaintEvent *event) override;
    void enterEvent(QEvent *) override { update(); }
    void leaveEvent(QEvent *) override { update(); } // Qt::WA_Hover wouldn't repaint while a list or menu is open
    void mousePressEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *) override {} // would also detach the next tab, which has moved there
    void keyPressEvent(QKeyEvent *event) override;

private:
    const QIcon normal_icon_, hover_icon_;
};

// Holds one device tab, docked in the main window or in a window of its own. Call tab() after creating it.
class TabWindow : public QWidget {
    Q_OBJECT

public:
    TabWindow(LongTabWidget *tab_widget, const std::shared_ptr<DeviceInfo> &info);

    void tab(); // docks it as the last tab
    void untab();
    QWidget *toplevel_window() const { return toplevel_window_; } // null while docked
    void close_toplevel_window();                                 // which docks the tab

    // Callbacks that run before and after docking and detaching. A second one with the same key replaces the first.
    using WindowCallback = std::function<void(TabWindow &)>;
    using TabCallback = std::function<void(TabWindow &, int tab_index)>;
    void add_callback_pre_tab(WindowCallback callback, const QString &key) { pre_tab_.add(std::move(callback), key); }
    void add_callback_post_tab(TabCallback callback, const QString &key) { post_tab_.add(std::move(callback), key); }
    void add_callback_pre_untab(TabCallback callback, const QString &key) { pre_untab_.add(std::move(callback), key); }
    void add_callback_post_untab(WindowCallback callback, const QString &key) {
        post_untab_.add(std::move(callback), key);
    }

    // Shows an icon on the tab. No-op while the tab is detached.
    void show_update_tab_button(const QString &tool_tip, std::function<void()> clicked);
    void hide_update_tab_button();

    const std::shared_ptr<DeviceInfo> &device_info() const { return device_info_; }

protected:
    void showEvent(QShowEvent *event) override;
    bool focusNextPrevChild(bool next) override;

private:
    template <class Callback> struct CallbackTable {
        std::vector<std::pair<QString, Callback>> callbacks; // in the order in which their keys were added

        void add(Callback callback, const QString &key);
        template <class... Arguments> void run(Arguments &...arguments) const;
    };

    void show_setup_page();

    const QPointer<LongTabWidget> tab_widget_;
    const std::shared_ptr<DeviceInfo> device_info_;
    QPointer<QWidget> toplevel_window_;
    CallbackTable<WindowCallback> pre_tab_, post_untab_;
    CallbackTable<TabCallback> post_tab_, pre_untab_;
};

template <class Callback> void TabWindow::CallbackTable<Callback>::add(Callback callback, const QString &key) {
    auto entry =
        std::find_if(callbacks.begin(), callbacks.end(), [&](const auto &entry) { return entry.first == key; });
    if (entry == callbacks.end())
        callbacks.emplace_back(key, std::move(callback));
    else
        entry->second = std::move(callback);
}

template <class Callback>
template <class... Arguments>
void TabWindow::CallbackTable<Callback>::run(Arguments &...arguments) const {
    const auto present = callbacks; // a callback may register others
    for (const auto &entry : present)
        entry.second(arguments...);
}
