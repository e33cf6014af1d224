#pragma once

#include <memory>

#include "bindings/ip_connection.h"
#include "widgets/tool_window.h"

class QTreeWidget;
class QTreeWidgetItem;
class SetupDialog;

// "Add Device": what is connected to the chosen host, and everything that could be.
class DeviceDialog : public ToolWindow {
public:
    explicit DeviceDialog(SetupDialog &setup);

    void refresh() override; // connects to the host that is chosen now

private:
    void connected(int reason);
    void enumerated(const Identity &identity, int enumeration_type);
    void clear_available(const QString &text);
    void add_selected_devices();
    void add_device(const QTreeWidgetItem *item);

    SetupDialog &setup_;
    QString host_, secret_; // "host:port", and null without authentication
    QTreeWidget *tree_;
    QTreeWidgetItem *available_, *supported_;
    int refreshes_ = 0; // what an earlier connection still reports is out of date
    IPConnection connection_;
};
