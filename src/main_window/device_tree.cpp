#include "main_window/device_tree.h"

#include <algorithm>

#include <QHeaderView>
#include <QScrollBar>

#include "core/inventory.h"

namespace {

constexpr int UID_ROLE = Qt::UserRole;
constexpr int EXTENSION_ROLE = Qt::UserRole + 1; // index of the extension, in its own row only

const QStringList HEADER{"Name", "UID", "Position", "FW Version"};
constexpr int MINIMUM_WIDTHS[] = {280, 70, 90, 105};
constexpr int CHARACTERS[] = {40, 10, 13, 15}; // which a large font has room for, too

// Older images can't update the viewer and the language bindings that they contain.
constexpr Version FIRST_IMAGE_WITH_SOFTWARE_UPDATES{1, 14, 0};

bool has_software_update(const QuorbOXAInfo &board) {
    const auto is_outdated = [](const auto &software) { return software->has_update(); };
    return std::ranges::any_of(board.bindings_infos.get(), is_outdated) ||
           (board.quorbv_info->get()->has_update() &&
            board.firmware_version_installed.get() >= FIRST_IMAGE_WITH_SOFTWARE_UPDATES);
}

} // namespace

DeviceTree::DeviceTree(QWidget *parent) : QTreeView(parent) {
    setObjectName("tree_devices");
    setAccessibleName("Devices");
    model_.setHorizontalHeaderLabels(HEADER);
    proxy_.setSourceModel(&model_);
    setModel(&proxy_);
    for (int column = 0; column < HEADER.size(); ++column)
        setColumnWidth(column, std::max(MINIMUM_WIDTHS[column], CHARACTERS[column] * fontMetrics().averageCharWidth()));
    setSortingEnabled(true);
    sortByColumn(2, Qt::AscendingOrder);
    setExpandsOnDoubleClick(false);
    setAnimated(false);
    setEditTriggers(NoEditTriggers);

    refresh_timer_.setInterval(100);
    connect(&refresh_timer_, &QTimer::timeout, this, &DeviceTree::update_tree_view);
    connect(&inventory(), &Inventory::info_changed, this, [this] { refresh_timer_.start(); });
    connect(this, &QTreeView::activated, this, &DeviceTree::item_activated);
}

void DeviceTree::update_tree_view() {
    refresh_timer_.stop();
    const QVariant selected = currentIndex().siblingAtColumn(0).data(UID_ROLE);
    const int scrolled = verticalScrollBar()->value();

    any_update_ = false;
    model_.removeRows(0, model_.rowCount());
    inventory().walk_devices(model_.invisibleRootItem(),
                             [this](const auto &info, QStandardItem *parent) { return append_device(parent, *info); });
    model_.setColumnCount(HEADER.size() + any_update_);
    if (any_update_)
        model_.setHorizontalHeaderItem(HEADER.size(), new QStandardItem("Update"));
    expandAll();

    if (selected.isValid()) {
        const auto rows =
            proxy_.match(proxy_.index(0, 0), UID_ROLE, selected, 1, Qt::MatchExactly | Qt::MatchRecursive);
        if (!rows.isEmpty())
            setCurrentIndex(rows.first());
    }
    verticalScrollBar()->setValue(scrolled);
    emit updated(any_update_);
}

QStandardItem *DeviceTree::append_device(QStandardItem *parent, const DeviceInfo &info) {
    const auto *board = dynamic_cast<const QuorbOXAInfo *>(&info);
    const std::optional<QString> unknown = board ? std::optional<QString>("Querying...") : std::nullopt;
    const bool has_software_update = board && ::has_software_update(*board);

    auto *name = new QStandardItem(info.name);
    name->setData(info.uid.get(), UID_ROLE);
    append_row(
        parent, name,
        {info.uid, position_text(info.position), get_version_string(info.firmware_version_installed, unknown, board)},
        {info.has_update() || has_software_update,
         get_version_string(info.firmware_version_latest, {}, board) + (info.has_update() ? "" : "+")});

    for (int i = 0; i < int(info.extensions.size()); ++i) {
        const auto &extension = info.extensions[i];
        if (!extension)
            continue;
        auto *extension_name = new QStandardItem(extension->name);
        extension_name->setData(info.uid.get(), UID_ROLE);
        extension_name->setData(i, EXTENSION_ROLE);
        const QString unknown_extension = extension->url_part == "wifi_v2" ? "Querying..." : "";
        append_row(name, extension_name,
                   {"", position_text(extension->position),
                    get_version_string(extension->firmware_version_installed, unknown_extension)},
                   {extension->has_update(), get_version_string(extension->firmware_version_latest)});
    }
    return name;
}

void DeviceTree::append_row(QStandardItem *parent, QStandardItem *name, const QStringList &texts,
                            const Update &update) {
    QList<QStandardItem *> row{name};
    for (const QString &text : texts)
        row.append(new QStandardItem(text));
    if (update.available) {
        any_update_ = true;
        row.append(new QStandardItem(update.latest));
        for (QStandardItem *cell : row) {
            cell->setBackground(QColor(255, 160, 55));
            cell->setForeground(Qt::black); // readable in dark themes too
        }
    }
    parent->appendRow(row);
}

void DeviceTree::item_activated(const QModelIndex &index) {
    const QModelIndex name = index.siblingAtColumn(0);
    const QString uid = name.data(UID_ROLE).toString();
    if (const QVariant extension = name.data(EXTENSION_ROLE); extension.isValid())
        emit extension_activated(uid, extension.toInt());
    else
        emit device_activated(uid);
}
