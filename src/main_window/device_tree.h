#pragma once

#include <QLabel>
#include <QTimer>

#include "core/device_info.h"
#include "widgets/version_tree.h"

// Tree of all devices, below the boards that they are attached to, with their versions and updates. If no device
// answers, it lists possible reasons.
class DeviceTree : public VersionTree {
    Q_OBJECT

public:
    DeviceTree();

    void update_tree_view();
    void update_soon() { refresh_timer_.start(); } // debounces bursts of changes

signals:
    void device_activated(const QString &uid);
    void extension_activated(const QString &uid, int index);
    void updated(bool any_update);

protected:
    void showEvent(QShowEvent *event) override;

private:
    void wait_for_devices();
    void show_reasons(bool show);
    QStandardItem *append_device(QStandardItem *parent, const DeviceInfo &info);
    void append(QStandardItem *parent, QStandardItem *name, QStringList texts, bool has_update, const QString &latest);
    void item_activated(const QModelIndex &index);

    QTimer refresh_timer_, reasons_timer_;
    QLabel *const no_device_;
    bool any_update_ = false;
};
