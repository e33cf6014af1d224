#pragma once

#include <deque>
#include <memory>
#include <set>
#include <utility>

#include <QPointer>
#include <QTimer>

#include "bindings/ip_connection.h"
#include "core/device_info.h"
#include "plugin_system/plugin_manager.h"
#include "widgets/long_tab_widget.h"

// Manages the connected devices: creates a record and a tab for each one that the connection enumerates. Of the docked
// tabs, only the current one runs.
class DeviceTabs : public QObject {
    Q_OBJECT

public:
    // The first tab of tab_widget is the setup page, which is shown when a device is removed.
    DeviceTabs(LongTabWidget *tab_widget, IPConnection &ipcon);

    // Queues the device. All devices answer at once, and it takes time to create and delete tabs. This is done in short
    // turns, so that the window stays responsive.
    void enumerated(const Identity &identity, int enumeration_type);
    void hold(bool held); // pauses the queue: a device that is being flashed restarts, but isn't new

    PluginBase *show_plugin(const QString &uid);
    void remove_device_tab(const QString &uid);
    void reset_view();

    // All tabs are paused while the connection is lost. resume() also shows the tab again that was open before.
    void pause();
    void resume();

signals:
    void hot_plugged(const QString &parent_uid);

private:
    void take_turn();
    void go_back();
    void cb_enumerate(const Identity &identity, int enumeration_type);
    void link(const std::shared_ptr<DeviceInfo> &info);
    void connect_child(const std::shared_ptr<DeviceInfo> &parent, const std::shared_ptr<DeviceInfo> &child);
    bool is_announced(const DeviceInfo &info) const { return announced_.contains(info.uid); }
    long count_announced(const DeviceInfo &parent, const QString &port) const;
    void remove_replaced_devices();
    void remove_with_children(const std::shared_ptr<DeviceInfo> &info);
    void leave_tab(); // shows the setup page, though not by request of the user
    void remove_device_info(const QString &uid);
    TabWindow *take_device(const QString &uid); // returns its hidden tab, which the caller has to delete
    void tab_changed(int index);
    void enable_tabs(bool enabled);

    LongTabWidget *const tab_widget_;
    QWidget *const setup_page_;
    IPConnection &ipcon_;
    const PluginManager plugin_manager_;
    std::deque<std::pair<Identity, int>> waiting_;
    std::deque<QPointer<TabWindow>> removed_tabs_; // to be deleted
    QTimer turn_;
    std::set<QString> announced_; // UIDs that were enumerated since the connection was last established
    QTimer replacement_;
    QPointer<PluginBase> current_plugin_; // the docked tab that is running
    QString return_to_; // UID of the device to show again after it has changed or the connection was lost
    bool paused_ = false;
    bool held_ = false;
};
