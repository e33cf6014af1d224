#pragma once

#include <vector>

#include <QCheckBox>
#include <QLabel>
#include <QPushButton>
#include <QStackedWidget>

#include "core/host_infos.h"
#include "main_window/connection.h"

class DeviceTree;
class HostFields;

// The first tab, with the host, options and tools on the left and the connected devices on the right.
class SetupPage : public QWidget {
    Q_OBJECT

public:
    explicit SetupPage(std::vector<HostInfo> host_infos);

    void show_state(Connection::State state);
    void show_auto_reconnects(int count);
    void show_session_losts(int count);

    HostFields *const host_fields;
    DeviceTree *const tree_devices;
    QPushButton *const button_connect = new QPushButton("Connect");
    QCheckBox *const check_fusion_gui_style = new QCheckBox("Use Fusion GUI Style");
    QCheckBox *const check_auto_search_for_updates = new QCheckBox("Auto-Search for Updates");
    QPushButton *const button_flashing = new QPushButton("Updates / Flashing");
    QPushButton *const button_advanced = new QPushButton("Advanced Functions");
    QPushButton *const button_data_logger = new QPushButton("Data Logger");
    QPushButton *const button_health_monitor = new QPushButton("Health Monitor");

private:
    QStackedWidget *const pages_ = new QStackedWidget;
    QWidget *const page_not_connected_;
    QWidget *const page_auto_reconnect_;
    QLabel *const label_auto_reconnects_;
    QLabel *const label_session_losts_;
};
