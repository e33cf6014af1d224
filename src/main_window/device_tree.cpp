#include "main_window/device_tree.h"

#include <algorithm>

#include <QTextDocumentFragment>
#include <QVBoxLayout>

#include "core/inventory.h"

namespace {

constexpr int EXTENSION_ROLE = VersionTree::FIRST_FREE_ROLE; // index of the extension, in its own row only
constexpr int UPDATE_COLUMN = 4;                             // shown only if there are updates

bool has_software_update(const QuorbOXAInfo &board) {
    const auto is_outdated = [](const auto &bindings) { return bindings->has_update(); };
    return board.has_quorbv_update() || std::ranges::any_of(board.bindings_infos.get(), is_outdated);
}

} // namespace

DeviceTree::DeviceTree()
    : VersionTree({{"Name", 280, 40}, {"UID", 70, 10}, {"Position", 90, 13}, {"FW Version", 105, 15}}),
      no_device_(
          new QLabel("<h3>No device has answered.</h3>Is one plugged in? Is this the port of Quorb Daemon? Does it "
                     "require authentication?")) {
    setObjectName("tree_devices");
    setAccessibleName("Devices");

    no_device_->setObjectName("label_no_device");
    no_device_->setAlignment(Qt::AlignCenter);
    no_device_->setWordWrap(true);
    no_device_->setForegroundRole(QPalette::PlaceholderText);
    (new QVBoxLayout(viewport()))->addWidget(no_device_);
    reasons_timer_.setSingleShot(true);
    reasons_timer_.setInterval(2000);
    connect(&reasons_timer_, &QTimer::timeout, this, [this] { show_reasons(true); });
    show_reasons(false);

    refresh_timer_.setInterval(100);
    connect(&refresh_timer_, &QTimer::timeout, this, &DeviceTree::update_tree_view);
    connect(&inventory(), &Inventory::info_changed, this, &DeviceTree::update_soon);
    connect(this, &QTreeView::activated, this, &DeviceTree::item_activated);
}

void DeviceTree::update_tree_view() {
    refresh_timer_.stop();
    any_update_ = false;
    rebuild([this](QStandardItem *root) {
        inventory().walk_devices(
            root, [this](const auto &info, QStandardItem *parent) { return append_device(parent, *info); });
        set_column_count(UPDATE_COLUMN + any_update_);
        if (any_update_)
            set_column_title(UPDATE_COLUMN, "Update");
    });
    wait_for_devices();
    emit updated(any_update_);
}

// The tree is shown after each connect, so the devices get time to answer before it lists reasons.
void DeviceTree::showEvent(QShowEvent *event) {
    VersionTree::showEvent(event);
    show_reasons(false);
    reasons_timer_.stop();
    wait_for_devices();
}

void DeviceTree::wait_for_devices() {
    const bool is_empty = model()->rowCount() == 0;
    if (!is_empty) {
        reasons_timer_.stop();
        show_reasons(false);
    } else if (no_device_->isHidden() && !reasons_timer_.isActive()) {
        reasons_timer_.start();
    }
}

// Screen readers only find the cells of a tree, not the label in it.
void DeviceTree::show_reasons(bool show) {
    no_device_->setVisible(show);
    setAccessibleDescription(show ? QTextDocumentFragment::fromHtml(no_device_->text()).toPlainText() : "");
}

QStandardItem *DeviceTree::append_device(QStandardItem *parent, const DeviceInfo &info) {
    const auto *board = dynamic_cast<const QuorbOXAInfo *>(&info);
    const std::optional<QString> unknown = board ? std::optional<QString>("Querying...") : std::nullopt;
    const bool has_software_update = board && ::has_software_update(*board);

    auto *name = new QStandardItem(info.name);
    name->setData(info.uid.get(), UID_ROLE);
    append(
        parent, name,
        {info.uid, position_text(info.position), get_version_string(info.firmware_version_installed, unknown, board)},
        info.has_update() || has_software_update,
        get_version_string(info.firmware_version_latest, {}, board) + (info.has_update() ? "" : "+"));

    for (int i = 0; i < int(info.extensions.size()); ++i) {
        const auto &extension = info.extensions[i];
        if (!extension)
            continue;
        auto *extension_name = new QStandardItem(extension->name);
        extension_name->setData(info.uid.get(), UID_ROLE);
        extension_name->setData(i, EXTENSION_ROLE);
        const QString unknown_extension = extension->url_part == "wifi_v2" ? "Querying..." : "";
        append(name, extension_name,
               {"", position_text(extension->position),
                get_version_string(extension->firmware_version_installed, unknown_extension)},
               extension->has_update(), get_version_string(extension->firmware_version_latest));
    }
    return name;
}

void DeviceTree::append(QStandardItem *parent, QStandardItem *name, QStringList texts, bool has_update,
                        const QString &latest) {
    if (has_update)
        texts.append(latest);
    any_update_ |= has_update;
    append_row(parent, name, texts, has_update);
}

void DeviceTree::item_activated(const QModelIndex &index) {
    const QModelIndex name = index.siblingAtColumn(0);
    const QString uid = name.data(UID_ROLE).toString();
    if (const QVariant extension = name.data(EXTENSION_ROLE); extension.isValid())
        emit extension_activated(uid, extension.toInt());
    else
        emit device_activated(uid);
}
