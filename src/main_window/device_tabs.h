#pragma once

#include <deque>
#include <memory>
#include <utility>

#include <QPointer>
#include <QTimer>

#include "bindings/ip_connection.h"
#include "core/device_info.h"
#include "plugin_system/plugin_manager.h"
#include "widgets/long_tab_widget.h"

// The connected devices: turns what the connection finds into records, and gives each device its tab. The tab that is
// shown runs, the others rest.
class DeviceTabs : public QObject {
    Q_OBJECT

public:
    // The first tab is no device's, and comes to the front when the shown device goes.
    DeviceTabs(LongTabWidget *tab_widget, IPConnection &ipcon);

    // Devices answer all at once, and building a tab takes its time, as does deleting one: they are taken in turns
    // between which the window stays alive.
    void enumerated(const Identity &identity, int enumeration_type);
    void hold(bool held); // leaves them waiting: a device that is being flashed restarts, and isn't a new one

    PluginBase *show_plugin(const QString &uid);
    void remove_device_tab(const QString &uid);
    void reset_view();

    // Devices rest while the connection is lost, and the tab that was shown comes back with it.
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
    void remove_device_info(const QString &uid);
    TabWindow *take_device(const QString &uid); // which nobody sees any more
    void tab_changed(int index);
    void enable_tabs(bool enable);

    LongTabWidget *const tab_widget_;
    QWidget *const setup_page_;
    IPConnection &ipcon_;
    const PluginManager plugin_manager_;
    std::deque<std::pair<Identity, int>> waiting_;
    std::deque<QPointer<TabWindow>> leaving_; // of devices that are gone
    QTimer turn_;
    QPointer<PluginBase> current_plugin_; // the running one of the docked tabs
    QString return_to_; // the device that was shown when the connection was lost, or that came back changed
    bool paused_ = false;
    bool held_ = false;
};
