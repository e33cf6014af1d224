#pragma once

#include <memory>
#include <stop_token>

#include "bindings/ip_connection.h"
#include "widgets/tool_window.h"

class QTreeWidget;
class QTreeWidgetItem;
class SetupDialog;

// "Add Device" dialog. Lists the devices that are connected to the chosen host, and all supported kinds.
class DeviceDialog : public ToolWindow {
public:
    explicit DeviceDialog(SetupDialog &setup);
    ~DeviceDialog() override;

    void refresh() override; // connects to the currently chosen host

private:
    void enumerated(const Identity &identity, int enumeration_type);
    void clear_available(const QString &text);
    void add_selected_devices();
    void add_device(const QTreeWidgetItem *item);

    SetupDialog &setup_;
    QString host_; // "host:port"
    QTreeWidget *tree_;
    QTreeWidgetItem *available_, *supported_;
    std::shared_ptr<IPConnection> connection_; // replaced by refresh(); reports of earlier connections are ignored
    std::stop_source connecting_;
};
