#include "data_logger/windows/device_dialog.h"

#include <algorithm>
#include <system_error>

#include <QTreeWidget>
#include <QVBoxLayout>

#include "core/deliver.h"
#include "data_logger/config.h"
#include "data_logger/windows/device_tree.h"
#include "data_logger/windows/setup_dialog.h"
#include "widgets/controls.h"

namespace {

enum Role { UID = Qt::UserRole };

const KindSpec *find_kind(int identifier) {
    const auto &specs = device_specs();
    const auto kind = std::find_if(specs.begin(), specs.end(),
                                   [&](const auto &spec) { return spec.second.identifier == identifier; });
    return kind == specs.end() ? nullptr : &kind->second;
}

} // namespace

DeviceDialog::DeviceDialog(SetupDialog &setup)
    : ToolWindow(&setup),
      setup_(setup),
      tree_(named(new QTreeWidget, "Available Devices")),
      available_(new QTreeWidgetItem(tree_, {"No devices available"})),
      supported_(new QTreeWidgetItem(tree_, {"Supported devices"})) {
    setWindowTitle("Add Device");
    resize(400, 500);
    tree_->setHeaderHidden(true);
    tree_->setSelectionMode(QAbstractItemView::ExtendedSelection);
    for (const auto &[name, kind] : device_specs())
        new QTreeWidgetItem(supported_, {QString::fromStdString(name)});
    supported_->setExpanded(true);
    open_by_double_click(tree_);
    connect(tree_, &QTreeWidget::itemActivated, this, [this](const QTreeWidgetItem *item) { add_device(item); });

    auto *buttons = new QHBoxLayout;
    buttons->addWidget(make_button("Add Device", [this] { add_selected_devices(); }));
    buttons->addWidget(make_button("Refresh", [this] { refresh(); }));
    buttons->addStretch();
    buttons->addWidget(make_button("Close", [this] { close(); }));
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(tree_);
    layout->addLayout(buttons);
}

void DeviceDialog::clear_available(const QString &text) {
    tree_->clearSelection();
    qDeleteAll(available_->takeChildren());
    available_->setText(0, text);
    available_->setExpanded(true);
}

void DeviceDialog::refresh() {
    ++refreshes_;
    try {
        connection_.disconnect();
    } catch (const Error &) {
        // it wasn't connected
    }
    const LoggerSettingsPage::Host host = setup_.host();
    host_ = QString("%1:%2").arg(host.name).arg(host.port);
    const auto is_ascii = [](QChar c) { return c.unicode() < 128; };
    if (!std::all_of(host.secret.begin(), host.secret.end(), is_ascii))
        return clear_available("Authentication secret cannot contain non-ASCII characters");
    secret_ = host.secret;

    const QPointer<QObject> self(this);
    const auto for_this_refresh = [this, self, refresh = refreshes_](auto handle) {
        return [=, this](const auto &...arguments) {
            deliver(self, [=, this] {
                if (refresh == refreshes_)
                    handle(arguments...);
            });
        };
    };
    connection_.register_callback(IPConnection::CALLBACK_CONNECTED,
                                  for_this_refresh([this](int reason) { connected(reason); }));
    connection_.register_callback(IPConnection::CALLBACK_ENUMERATE,
                                  for_this_refresh([this](const Identity &identity, int enumeration_type) {
                                      enumerated(identity, enumeration_type);
                                  }));
    connection_.set_auto_reconnect(true);
    try {
        connection_.connect(host.name.toStdString(), host.port);
        clear_available("No devices available at " + host_);
    } catch (const std::system_error &) {
        clear_available("Could not connect to " + host_);
    }
}

void DeviceDialog::connected(int reason) {
    clear_available("No devices available at " + host_);
    try {
        if (!secret_.isNull()) {
            connection_.set_auto_reconnect(false);
            connection_.authenticate(secret_.toStdString());
            connection_.set_auto_reconnect(true);
        }
    } catch (const Error &) {
        ++refreshes_;
        try {
            connection_.disconnect();
        } catch (const Error &) {
            // the daemon was faster
        }
        const bool again = reason == IPConnection::CONNECT_REASON_AUTO_RECONNECT;
        return clear_available(again ? "Could not authenticate after auto-reconnect" : "Could not authenticate");
    }
    try {
        connection_.enumerate();
    } catch (const Error &) {
        // lost again; the next connection enumerates
    }
}

void DeviceDialog::enumerated(const Identity &identity, int enumeration_type) {
    const QString uid = QString::fromStdString(identity.uid);
    QTreeWidgetItem *listed = nullptr;
    for (int i = 0; i < available_->childCount(); ++i) {
        if (available_->child(i)->data(0, UID) == uid)
            listed = available_->child(i);
    }
    if (enumeration_type == IPConnection::ENUMERATION_TYPE_DISCONNECTED) {
        delete listed;
        if (available_->childCount() == 0)
            available_->setText(0, "No devices available at " + host_);
        return;
    }
    const KindSpec *kind = find_kind(identity.device_identifier);
    if (!kind || listed)
        return;
    auto *item = new QTreeWidgetItem(available_, {QString("%1 [%2]").arg(QString::fromStdString(kind->name), uid)});
    item->setData(0, UID, uid);
    available_->setText(0, "Devices available at " + host_);
    available_->sortChildren(0, Qt::AscendingOrder);
}

void DeviceDialog::add_selected_devices() {
    for (const QTreeWidgetItem *item : tree_->selectedItems())
        add_device(item);
}

void DeviceDialog::add_device(const QTreeWidgetItem *item) {
    if (!item->parent())
        return;
    const QString uid = item->data(0, UID).toString();
    const QString name = uid.isEmpty() ? item->text(0) : item->text(0).chopped(uid.size() + 3); // " [uid]"
    const auto kind = device_specs().find(name.toStdString());
    setup_.devices()->add_device(create_device_entry(kind->second, uid.toStdString()));
}
