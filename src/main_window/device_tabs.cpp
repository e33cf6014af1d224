#include "main_window/device_tabs.h"

#include <algorithm>
#include <utility>
#include <vector>

#include <QApplication>
#include <QDialog>
#include <QDrag>
#include <QElapsedTimer>
#include <QErrorMessage>

#include "bindings/quorb_oxa.h"
#include "core/inventory.h"
#include "main_window/info_bar.h"
#include "plugin_system/plugin_base.h"
#include "plugin_system/tab_window.h"
#include "widgets/utilities.h"

namespace {

constexpr int TURN_MS = 30;
constexpr int REPLACEMENT_MS = 1000;    // until a missing device is removed; it may still be announced elsewhere
constexpr size_t WAITING_LIMIT = 10000; // no daemon has more devices, but a faulty one may announce them endlessly

Version to_version(const std::array<uint8_t, 3> &version) {
    return {version[0], version[1], version[2]};
}

QString get_position(const Identity &identity) {
    return QString(QLatin1Char(identity.position)).toLower();
}

// Returns true if another device has taken over the UID, or if the device was moved or flashed.
bool is_stale(const DeviceInfo &info, const Identity &identity) {
    const bool has_known_version =
        info.firmware_version_installed->is_known() && info.device_identifier != QuorbOXA::DEVICE_IDENTIFIER;
    return info.connected_uid != QString::fromStdString(identity.connected_uid) ||
           info.position != get_position(identity) || info.hardware_version != to_version(identity.hardware_version) ||
           info.device_identifier != identity.device_identifier ||
           (has_known_version && info.firmware_version_installed != to_version(identity.firmware_version));
}

// Disables a tab, except for its modal dialogs and its messages. Otherwise, the user couldn't cancel or close them, nor
// use the main window behind them.
void disable(TabWindow &tab) {
    std::vector<QDialog *> dialogs;
    for (auto *dialog : tab.findChildren<QDialog *>()) {
        if ((dialog->isModal() || qobject_cast<QErrorMessage *>(dialog)) && dialog->isEnabled())
            dialogs.push_back(dialog);
    }
    // setEnabled() skips disabled widgets. Enabling the dialogs again instead would reset a half-typed number.
    for (QDialog *dialog : dialogs)
        dialog->setAttribute(Qt::WA_Disabled);
    tab.setEnabled(false);
    for (QDialog *dialog : dialogs)
        dialog->setAttribute(Qt::WA_Disabled, false);
}

// Enables a tab again. It has lost the focus, and without one, a detached tab would give it to the first control of the
// info bar when the user returns to the window. The next key press would then restart the device or switch its LED.
void enable(TabWindow &tab) {
    tab.setEnabled(true);
    if (const QWidget *window = tab.toplevel_window(); window && !window->focusWidget())
        tab.setFocus();
}

// Returns true if the focus is in a device tab, even a detached one, or in a dialog of a tab.
bool is_tab_focused() {
    const QWidget *widget = QApplication::focusWidget();
    while (widget && !qobject_cast<const TabWindow *>(widget))
        widget = widget->parentWidget();
    return widget;
}

} // namespace

DeviceTabs::DeviceTabs(LongTabWidget *tab_widget, IPConnection &ipcon)
    : tab_widget_(tab_widget), setup_page_(tab_widget->widget(0)), ipcon_(ipcon) {
    connect(tab_widget_, &QTabWidget::currentChanged, this, &DeviceTabs::tab_changed);
    turn_.setInterval(0);
    connect(&turn_, &QTimer::timeout, this, &DeviceTabs::take_turn);
    replacement_.setInterval(REPLACEMENT_MS);
    connect(&replacement_, &QTimer::timeout, this, &DeviceTabs::remove_replaced_devices);
}

void DeviceTabs::enumerated(const Identity &identity, int enumeration_type) {
    if (waiting_.size() < WAITING_LIMIT)
        waiting_.emplace_back(identity, enumeration_type);
    turn_.start();
}

void DeviceTabs::hold(bool held) {
    held_ = held;
    turn_.start();
}

void DeviceTabs::take_turn() {
    QElapsedTimer elapsed;
    elapsed.start();
    while (elapsed.elapsed() < TURN_MS) {
        if (!removed_tabs_.empty()) { // first, since the same devices may be queued again
            delete removed_tabs_.front();
            removed_tabs_.pop_front();
        } else if (!waiting_.empty() && !held_) {
            const auto [identity, type] = waiting_.front();
            waiting_.pop_front();
            tab_widget_->show_new_tabs(false);
            cb_enumerate(identity, type);
        } else {
            tab_widget_->show_new_tabs(true);
            turn_.stop();
            return go_back();
        }
    }
}

// Does nothing if the user has switched to another tab.
void DeviceTabs::go_back() {
    if (paused_ || return_to_.isEmpty())
        return;
    const auto info = inventory().get_device_info(std::exchange(return_to_, {}));
    if (info && tab_widget_->currentWidget() == setup_page_)
        tab_widget_->setCurrentWidget(info->tab_window);
}

void DeviceTabs::cb_enumerate(const Identity &identity, int enumeration_type) {
    if (ipcon_.get_connection_state() != IPConnection::CONNECTION_STATE_CONNECTED)
        return;
    const QString uid = QString::fromStdString(identity.uid);
    if (uid == Inventory::UID_QUORBV || uid == Inventory::UID_QUORBD)
        return; // these stand for programs, not for devices
    if (enumeration_type == IPConnection::ENUMERATION_TYPE_DISCONNECTED)
        return remove_device_tab(uid);

    announced_.insert(uid);
    auto info = inventory().get_device_info(uid);
    if (info && is_stale(*info, identity)) {
        if (tab_widget_->currentWidget() == info->tab_window)
            return_to_ = uid;
        remove_device_info(uid);
        info = nullptr;
    }
    if (info && enumeration_type == IPConnection::ENUMERATION_TYPE_CONNECTED)
        info->plugin->pause_plugin(); // the device has restarted, so its tab does too
    if (!info)
        info = make_device_info(identity.device_identifier, get_position(identity));

    info->uid = uid;
    info->connected_uid = QString::fromStdString(identity.connected_uid);
    info->position = get_position(identity);
    info->hardware_version = to_version(identity.hardware_version);
    if (identity.device_identifier != QuorbOXA::DEVICE_IDENTIFIER) // its tab reads the version of the image
        info->firmware_version_installed = to_version(identity.firmware_version);
    info->device_identifier = identity.device_identifier;
    info->enumeration_type = enumeration_type;
    link(info);

    if (!info->plugin) {
        plugin_manager_.create_plugin_instance(identity.device_identifier, ipcon_, info);
        TabWindow *tab_window = create_tab_window(tab_widget_, info);
        // A detached tab may be docked while the connection is lost.
        tab_window->add_callback_post_tab(
            [this](TabWindow &, int index) { tab_widget_->setTabEnabled(index, !paused_); },
            "main_window_disable_tab_if_connection_pending");
        tab_window->tab();
        inventory().add_info(info);
    }
    inventory().update_firmware_version_latest(*info);
    inventory().sync();
    info->plugin->resume_plugin();
}

// Devices are enumerated in any order, so the parent or some of the children may already be known.
void DeviceTabs::link(const std::shared_ptr<DeviceInfo> &info) {
    const auto parent = inventory().get_device_info(info->connected_uid);
    if (parent && parent != info && !info->connected_uid->isEmpty())
        connect_child(parent, info);
    if (info->uid->isEmpty())
        return;
    for (const auto &child : inventory().get_connected_infos(info->uid)) {
        if (child != info)
            connect_child(info, child);
    }
}

void DeviceTabs::connect_child(const std::shared_ptr<DeviceInfo> &parent, const std::shared_ptr<DeviceInfo> &child) {
    parent->connections_remove_value(child);
    const bool port_was_taken = parent->connections_add_item({child->position, child});
    child->reverse_connection = parent;
    if (!port_was_taken || child->position == "0")
        return;
    if (count_announced(*parent, child->position) > 1)
        emit hot_plugged(parent->uid);
    replacement_.start();
}

long DeviceTabs::count_announced(const DeviceInfo &parent, const QString &port) const {
    return std::ranges::count_if(parent.connections_get(port),
                                 [this](const auto &info) { return is_announced(*info); });
}

// Modules may be swapped while the connection is lost. The old module is then still listed at its port, but isn't
// announced there any more.
void DeviceTabs::remove_replaced_devices() {
    if (!waiting_.empty())
        return; // runs again after the interval
    replacement_.stop();
    for (const auto &info : inventory().get_device_infos()) {
        const auto parent = info->reverse_connection.lock();
        if (parent && !is_announced(*info) && info->position != "0" && count_announced(*parent, info->position) > 0)
            remove_with_children(info);
    }
}

// Keeps children that have been announced, since they are still there.
void DeviceTabs::remove_with_children(const std::shared_ptr<DeviceInfo> &info) {
    const auto children = info->connections_values();
    remove_device_info(info->uid);
    for (const auto &child : children) {
        if (!is_announced(*child))
            remove_with_children(child);
    }
}

PluginBase *DeviceTabs::show_plugin(const QString &uid) {
    const auto info = inventory().get_device_info(uid);
    if (!info)
        return nullptr;
    const int index = tab_widget_->indexOf(info->tab_window);
    if (index >= 0 && tab_widget_->isTabEnabled(index))
        tab_widget_->setCurrentIndex(index);
    bring_to_front(info->tab_window->window());
    return info->plugin;
}

void DeviceTabs::remove_device_tab(const QString &uid) {
    if (!inventory().get_device_info(uid))
        return;
    leave_tab();
    remove_device_info(uid);
}

// Stops the tab first. Otherwise, a half-typed number would be written when its field loses the focus.
void DeviceTabs::leave_tab() {
    if (current_plugin_)
        current_plugin_->stop_plugin();
    // What the user types in a tab that is removed must not press "Disconnect".
    const bool leaves_tab = tab_widget_->currentWidget() != setup_page_ || is_tab_focused();
    tab_widget_->setCurrentWidget(setup_page_);
    if (leaves_tab)
        setup_page_->setFocus();
}

// Deletes the tab later, since one of its buttons may have called this.
void DeviceTabs::remove_device_info(const QString &uid) {
    if (tab_widget_->currentWidget() == inventory().get_device_info(uid)->tab_window)
        leave_tab(); // or the adjacent tab would be shown
    take_device(uid)->deleteLater();
}

TabWindow *DeviceTabs::take_device(const QString &uid) {
    const auto info = inventory().get_device_info(uid);
    TabWindow *tab_window = info->tab_window;
    if (tab_window->findChild<QDrag *>())
        QDrag::cancel(); // its event loop runs in the tab
    info->plugin->stop_plugin();
    info->plugin->destroy_plugin(); // docks a detached tab
    tab_widget_->removeTab(tab_widget_->indexOf(tab_window));
    inventory().remove_info(uid);
    tab_window->hide();
    return tab_window;
}

void DeviceTabs::reset_view() {
    waiting_.clear();
    return_to_.clear();
    leave_tab();
    for (int i = 0; i < tab_widget_->count(); ++i) // hidden first, since each removal lays out the visible tabs
        tab_widget_->tabBar()->setTabVisible(i, tab_widget_->widget(i) == setup_page_);
    for (const auto &info : inventory().get_device_infos())
        removed_tabs_.emplace_back(take_device(info->uid));
    turn_.start();
}

void DeviceTabs::tab_changed(int index) {
    auto *tab_window = qobject_cast<TabWindow *>(tab_widget_->widget(index));
    const QPointer<PluginBase> previous = current_plugin_;
    current_plugin_ = tab_window ? tab_window->device_info()->plugin : nullptr;
    if (current_plugin_)
        current_plugin_->start_plugin();
    if (previous && previous != current_plugin_)
        previous->stop_plugin();
}

void DeviceTabs::pause() {
    announced_.clear();
    if (auto *shown = qobject_cast<TabWindow *>(tab_widget_->currentWidget()))
        return_to_ = shown->device_info()->uid;
    for (const auto &info : inventory().get_device_infos())
        info->plugin->pause_plugin();
    leave_tab(); // the setup page shows the state of the connection
    enable_tabs(false);
}

void DeviceTabs::resume() {
    for (const auto &info : inventory().get_device_infos())
        info->plugin->resume_plugin();
    enable_tabs(true);
    go_back();
}

void DeviceTabs::enable_tabs(bool enabled) {
    paused_ = !enabled;
    for (const auto &info : inventory().get_device_infos()) {
        enabled ? enable(*info->tab_window) : disable(*info->tab_window);
        if (const int index = tab_widget_->indexOf(info->tab_window); index >= 0)
            tab_widget_->setTabEnabled(index, enabled);
    }
}
