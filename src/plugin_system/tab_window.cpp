#include "plugin_system/tab_window.h"

#include <QCloseEvent>
#include <QPainter>
#include <QTabBar>
#include <QVBoxLayout>

#include "core/version.h"
#include "plugin_system/plugin_base.h"
#include "widgets/utilities.h"
#include "widgets/window_filter.h"

IconButton::IconButton(const QIcon &normal_icon, const QIcon &hover_icon, QWidget *parent)
    : QWidget(parent), normal_icon_(normal_icon), hover_icon_(hover_icon) {
    setFixedSize(sizeHint());
    setMouseTracking(true);
    setFocusPolicy(Qt::TabFocus);
}

void IconButton::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    (underMouse() || hasFocus() ? hover_icon_ : normal_icon_).paint(&painter, rect());
}

void IconButton::mousePressEvent(QMouseEvent *event) {
    event->accept();
    emit clicked();
}

void IconButton::keyPressEvent(QKeyEvent *event) {
    if (event->key() == Qt::Key_Space || event->key() == Qt::Key_Return)
        emit clicked();
    else
        QWidget::keyPressEvent(event);
}

namespace {

// The window of a detached tab. Closing it docks the tab.
class ToplevelWindow final : public QWidget {
public:
    ToplevelWindow(TabWindow *tab_window, const QString &name) : tab_window_(tab_window) {
        setWindowTitle(name + " - Quorb Viewer " + QUORBV_VERSION);
        setAttribute(Qt::WA_DeleteOnClose);
        auto *layout = new QVBoxLayout(this);
        layout->setContentsMargins(0, 0, 0, 0);
        layout->addWidget(tab_window);
    }

protected:
    void closeEvent(QCloseEvent *event) override {
        if (tab_window_) {
            tab_window_->setFocus(); // finishes what is being typed, before the tab is stopped
            tab_window_->tab();
        }
        event->accept();
    }

private:
    const QPointer<TabWindow> tab_window_;
};

// Distinguishes devices of the same kind.
QString make_tool_tip(const DeviceInfo &info) {
    QString text = "UID: " + info.uid;
    if (info.connected_uid != "0")
        text += "\nConnected to: " + info.connected_uid;
    text += "\nPosition: " + position_text(info.position);
    return Qt::convertFromPlainText(text, Qt::WhiteSpaceNormal); // the texts come from the device
}

} // namespace

TabWindow::TabWindow(LongTabWidget *tab_widget, const std::shared_ptr<DeviceInfo> &info)
    : tab_widget_(tab_widget), device_info_(info) {
    setObjectName("tab_window_" + info->uid);
    setFocusPolicy(Qt::ClickFocus);
    setAccessibleName(info->name); // for screen readers, since it has the focus at first
    info->tab_window = this;
}

// Takes the focus from the controls, so that arrow keys don't change a device that the user only looks at.
void TabWindow::showEvent(QShowEvent *event) {
    QWidget::showEvent(event);
    if (!event->spontaneous())
        setFocus();
}

// Qt also calls this when the focused control is disabled, e.g. by its own click, or hidden. If that was the last one,
// the focus would move to an icon of the tab bar or to the first setting in the info bar, and the next key press would
// detach a tab or change the setting.
bool TabWindow::focusNextPrevChild(bool next) {
    const QWidget *left = focusWidget(), *plugin = device_info_->plugin;
    const bool is_lost = isVisible() && left && !(left->isEnabled() && left->isVisible());
    const bool moved = QWidget::focusNextPrevChild(next);
    if (!is_lost || !plugin || plugin->isAncestorOf(window()->focusWidget()))
        return moved;
    setFocus();
    return false; // or the tab's scroll area would scroll to the control that had the focus for a moment
}

void TabWindow::untab() {
    int index = tab_widget_->indexOf(this);
    if (index < 0)
        return;
    pre_untab_.run(*this, index);

    show_setup_page(); // stops the device tab if it was shown
    tab_widget_->removeTab(tab_widget_->indexOf(this));

    toplevel_window_ = new ToplevelWindow(this, device_info_->name);
    toplevel_window_->resize(tab_widget_->currentWidget()->size()); // the tab keeps its size
    WindowFilter::keep_size(toplevel_window_);
    toplevel_window_->show();
    show();
    if (device_info_->plugin)
        device_info_->plugin->start_plugin();
    post_untab_.run(*this);
}

// The setup page is the only one without a device. The user may have dragged it away from the first place.
void TabWindow::show_setup_page() {
    for (int i = 0; i < tab_widget_->count(); ++i) {
        if (!qobject_cast<TabWindow *>(tab_widget_->widget(i)))
            return tab_widget_->setCurrentIndex(i);
    }
}

void TabWindow::tab() {
    pre_tab_.run(*this);
    if (device_info_->plugin)
        device_info_->plugin->stop_plugin();

    int index = tab_widget_->addTab(this, device_info_->name);
    toplevel_window_ = nullptr;
    tab_widget_->setTabToolTip(index, make_tool_tip(*device_info_));

    tab_widget_->set_tab_button(index, QTabBar::LeftSide, [this] {
        auto *detach = new IconButton(load_pixmap("untab-icon-normal.png"), load_pixmap("untab-icon-hover.png"));
        detach->setToolTip("Detach Tab from Quorb Viewer");
        detach->setAccessibleName("Detach Tab");
        detach->setAccessibleDescription(device_info_->name);
        connect(detach, &IconButton::clicked, this, &TabWindow::untab, Qt::QueuedConnection); // untab() deletes it
        return detach;
    });
    post_tab_.run(*this, index);
}

void TabWindow::close_toplevel_window() {
    if (toplevel_window_)
        toplevel_window_->close();
}

void TabWindow::show_update_tab_button(const QString &tool_tip, std::function<void()> clicked) {
    const int index = tab_widget_->indexOf(this);
    if (index < 0)
        return;
    const QWidget *present = tab_widget_->tabBar()->tabButton(index, QTabBar::RightSide);
    if (present && present->toolTip() == tool_tip)
        return; // this is called at every change of the record
    tab_widget_->set_tab_button(index, QTabBar::RightSide, [this, tool_tip, clicked = std::move(clicked)] {
        auto *update = new IconButton(load_pixmap("update-icon-normal.png"), load_pixmap("update-icon-hover.png"));
        update->setToolTip(tool_tip);
        update->setAccessibleName(tool_tip);
        connect(update, &IconButton::clicked, this, clicked);
        return update;
    });
}

void TabWindow::hide_update_tab_button() {
    if (const int index = tab_widget_->indexOf(this); index >= 0)
        tab_widget_->set_tab_button(index, QTabBar::RightSide, nullptr);
}
