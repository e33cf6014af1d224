#pragma once

#include "core/device_info.h"
#include "widgets/version_tree.h"

// Everything that has a version: devices with their extensions, the programs on a Linux board, and this program.
class UpdateTree final : public VersionTree {
    Q_OBJECT

public:
    UpdateTree();

    void update_tree_view();
    bool has_viewer_update() const { return viewer_update_; }
    bool has_module_update() const { return module_update_; }

signals:
    void viewer_activated();

private:
    enum Kind { device, extension, board_software, viewer };

    QStandardItem *append(QStandardItem *parent, Kind kind, const QString &name, const QString &uid,
                          const QStringList &texts, bool has_update);
    QStandardItem *append_device(QStandardItem *parent, const DeviceInfo &info);
    void append_extensions(QStandardItem *parent, const DeviceInfo &info);
    void append_board_software(QStandardItem *parent, const QuorbOXAInfo &board);
    void item_activated(const QModelIndex &index);

    std::vector<const QStandardItem *> bindings_rows_; // collapsed, because each board has many bindings
    bool viewer_update_ = false;
    bool module_update_ = false;
};
