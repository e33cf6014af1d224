#pragma once

#include <QStandardItemModel>
#include <QTimer>
#include <QTreeView>

#include "core/device_info.h"
#include "widgets/devices_proxy_model.h"

// All devices below the boards that they are attached to, with their versions and updates.
class DeviceTree : public QTreeView {
    Q_OBJECT

public:
    explicit DeviceTree(QWidget *parent = nullptr);

    void update_tree_view();

signals:
    void device_activated(const QString &uid);
    void extension_activated(const QString &uid, int index);
    void updated(bool any_update);

private:
    struct Update {
        bool available;
        QString latest;
    };

    QStandardItem *append_device(QStandardItem *parent, const DeviceInfo &info);
    void append_row(QStandardItem *parent, QStandardItem *name, const QStringList &texts, const Update &update);
    void item_activated(const QModelIndex &index);

    QStandardItemModel model_;
    DevicesProxyModel proxy_;
    QTimer refresh_timer_; // a burst of changes rebuilds the tree once
    bool any_update_ = false;
};
