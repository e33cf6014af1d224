#include "flashing/windows/update_tree.h"

#include "core/inventory.h"
#include "plugin_system/main_window_services.h"
#include "plugin_system/plugin_base.h"

namespace {

constexpr int KIND_ROLE = VersionTree::FIRST_FREE_ROLE;

QString latest_text(const Version &version, bool is_oxa_quorb = false) {
    return get_version_string(version, "Unknown", is_oxa_quorb);
}

} // namespace

UpdateTree::UpdateTree()
    : VersionTree(
          {{"Name", 280, 40}, {"UID", 70, 10}, {"Position", 90, 13}, {"Installed", 105, 15}, {"Latest", 105, 15}}) {
    setObjectName("tree_updates");
    setAccessibleName("Updates");
    setIndentation(10);
    connect(this, &QTreeView::activated, this, &UpdateTree::item_activated);
}

void UpdateTree::update_tree_view() {
    viewer_update_ = module_update_ = false;
    bindings_rows_.clear();
    rebuild([this](QStandardItem *root) {
        const auto quorbv = inventory().get_info(Inventory::UID_QUORBV);
        viewer_update_ = quorbv->has_update();
        append(root, viewer, quorbv->name, Inventory::UID_QUORBV,
               {"", "", get_version_string(quorbv->firmware_version_installed),
                latest_text(quorbv->firmware_version_latest)},
               viewer_update_);
        inventory().walk_devices(
            root, [this](const auto &info, QStandardItem *parent) { return append_device(parent, *info); });
    });
    for (const QStandardItem *row : bindings_rows_)
        collapse_row(row);
}

// uid identifies the row, and the device to open when the user activates it.
QStandardItem *UpdateTree::append(QStandardItem *parent, Kind kind, const QString &name, const QString &uid,
                                  const QStringList &texts, bool has_update) {
    auto *item = new QStandardItem(name);
    item->setData(uid, UID_ROLE);
    item->setData(kind, KIND_ROLE);
    append_row(parent, item, texts, has_update);
    return item;
}

QStandardItem *UpdateTree::append_device(QStandardItem *parent, const DeviceInfo &info) {
    const auto *board = dynamic_cast<const QuorbOXAInfo *>(&info);
    const bool is_lowest_board = info.kind == AbstractInfo::Kind::quorb && info.reverse_connection.expired();
    module_update_ |= info.has_update() && !is_lowest_board;

    QStandardItem *item =
        append(parent, device, info.name, info.uid,
               {info.uid, position_text(info.position),
                get_version_string(info.firmware_version_installed, board ? "Querying..." : "0.0.0", board),
                latest_text(info.firmware_version_latest, board)},
               info.has_update());
    append_extensions(item, info);
    if (board)
        append_board_software(item, *board);
    return item;
}

void UpdateTree::append_extensions(QStandardItem *parent, const DeviceInfo &info) {
    for (const auto &present : info.extensions) {
        if (!present)
            continue;
        const bool can_be_flashed = present->url_part == "wifi_v2";
        QStandardItem *item =
            append(parent, extension, present->name, can_be_flashed ? info.uid.get() : QString(),
                   {"", position_text(present->position),
                    get_version_string(present->firmware_version_installed, can_be_flashed ? "Querying..." : ""),
                    get_version_string(present->firmware_version_latest, "")},
                   present->has_update());
        for (int column = 0; !can_be_flashed && column < 5; ++column)
            parent->child(item->row(), column)->setForeground(QColor(128, 128, 128));
    }
}

void UpdateTree::append_board_software(QStandardItem *parent, const QuorbOXAInfo &board) {
    const ToolInfo &quorbv = *board.quorbv_info.get();
    append(parent, board_software, quorbv.name, board.uid,
           {"", "", get_version_string(quorbv.firmware_version_installed, "Querying..."),
            latest_text(inventory().get_latest_fw(quorbv))},
           board.has_quorbv_update());

    bool any_update = false;
    for (const auto &bindings : board.bindings_infos.get())
        any_update |= bindings->has_update();
    QStandardItem *all = append(parent, board_software, "Bindings", board.uid,
                                {"", "", board.bindings_infos->empty() ? "Querying..." : "", ""}, any_update);
    bindings_rows_.push_back(all);
    for (const auto &bindings : board.bindings_infos.get())
        append(all, board_software, bindings->name, board.uid,
               {"", "", get_version_string(bindings->firmware_version_installed, ""),
                latest_text(bindings->firmware_version_latest)},
               bindings->has_update());
}

void UpdateTree::item_activated(const QModelIndex &index) {
    const QModelIndex name = index.siblingAtColumn(0);
    const QString uid = name.data(UID_ROLE).toString();
    const auto info = inventory().get_device_info(uid);
    switch (name.data(KIND_ROLE).toInt()) {
    case viewer:
        emit viewer_activated();
        break;
    case board_software:
        if (info && info->plugin)
            info->plugin->show_software_update();
        break;
    case extension:
        if (info)
            get_main_window()->show_extension_update(uid);
        break;
    case device:
        if (info)
            open_update(*info);
    }
}
