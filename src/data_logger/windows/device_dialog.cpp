#include "data_logger/windows/device_dialog.h"

#include <algorithm>

#include <QTreeWidget>
#include <QVBoxLayout>

#include "core/characters.h"
#include "core/deliver.h"
#include "core/job.h"
#include "data_logger/config.h"
#include "data_logger/windows/logged_devices.h"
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

void cancel(IPConnection &connection) {
    try {
        connection.disconnect();
    } catch (const Error &) { // neither connected nor connecting
    }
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

DeviceDialog::~DeviceDialog() {
    connecting_.request_stop();
}

void DeviceDialog::clear_available(const QString &text) {
    tree_->clearSelection();
    qDeleteAll(available_->takeChildren());
    available_->setText(0, text);
    available_->setExpanded(true);
}

void DeviceDialog::refresh() {
    const LoggerSettingsPage::Host host = setup_.host();
    host_ = QString("%1:%2").arg(host.name).arg(host.port);
    connecting_.request_stop();
    connection_ = std::make_shared<IPConnection>();
    clear_available("No devices available");
    if (!is_ascii(host.secret))
        return clear_available("Authentication secret cannot contain non-ASCII characters");

    const auto in_dialog = [this, self = QPointer<QObject>(this), connection = std::weak_ptr(connection_)](auto f) {
        deliver(self, [=, this] {
            if (const auto own = connection.lock(); own && own == connection_)
                f();
        });
    };
    // Runs on the connection's own thread, since the daemon may be slow to answer.
    const auto greet = [=, this, &connection = *connection_, secret = host.secret](int reason) {
        in_dialog([this] { clear_available("No devices available at " + host_); });
        try {
            if (!secret.isNull())
                connection.authenticate(secret.toStdString());
        } catch (const Error &) {
            const bool again = reason == IPConnection::CONNECT_REASON_AUTO_RECONNECT;
            in_dialog([=, this] {
                connection_ = nullptr;
                clear_available(again ? "Could not authenticate after auto-reconnect" : "Could not authenticate");
            });
            return;
        }
        try {
            connection.enumerate();
        } catch (const Error &) {
            // The connection was lost again. The next one enumerates.
        }
    };
    connection_->register_callback(IPConnection::CALLBACK_CONNECTED, greet);
    connection_->register_callback(IPConnection::CALLBACK_ENUMERATE, [=, this](const Identity &identity, int type) {
        in_dialog([=, this] { enumerated(identity, type); });
    });
    connecting_ = run_job(
        this,
        [connection = connection_, name = host.name.toStdString(), port = host.port] {
            const std::stop_callback on_stop(job_token(), [&] { cancel(*connection); });
            check_job(); // disconnect() has no effect before connect()
            connection->connect(name, port);
        },
        Ignore{}, [this] { clear_available("Could not connect to " + host_); });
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
