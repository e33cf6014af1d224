#include "oxa/settings/dhcp_leases.h"

#include <algorithm>

#include <QDateTime>
#include <QLocale>
#include <QPushButton>
#include <QStandardItemModel>
#include <QTreeView>
#include <QVBoxLayout>

#include "core/job.h"
#include "oxa/board/file.h"
#include "oxa/oxa_tab.h"
#include "plugin_system/messages.h"

namespace oxa {

OXATabSettingsAPDhcpLeasesDialog::OXATabSettingsAPDhcpLeasesDialog(QWidget *parent, const Session &session)
    : QDialog(parent), session_(session), view_(new QTreeView), button_refresh_(new QPushButton("Refresh")) {
    setAttribute(Qt::WA_DeleteOnClose);
    setWindowTitle("DHCP Leases");
    resize(880, 400);
    view_->setObjectName("tview_ap_leases");
    view_->setRootIsDecorated(false);
    view_->setEditTriggers(QAbstractItemView::NoEditTriggers);
    view_->setSelectionMode(QAbstractItemView::NoSelection);
    show_leases("");
    button_refresh_->setObjectName("pbutton_ap_leases_refresh");
    button_refresh_->setAutoDefault(false);
    auto *button_close = new QPushButton("Close");
    button_close->setObjectName("pbutton_ap_leases_close");

    auto *buttons = new QHBoxLayout;
    buttons->addWidget(button_refresh_);
    buttons->addStretch();
    buttons->addWidget(button_close);
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(view_);
    layout->addLayout(buttons);
    connect(button_refresh_, &QPushButton::clicked, this, &OXATabSettingsAPDhcpLeasesDialog::refresh);
    connect(button_close, &QPushButton::clicked, this, &QDialog::close);
    refresh();
}

void OXATabSettingsAPDhcpLeasesDialog::refresh() {
    button_refresh_->setEnabled(false);
    button_refresh_->setText("Refreshing...");
    const auto end = [this] {
        button_refresh_->setEnabled(true);
        button_refresh_->setText("Refresh");
    };
    run_job(
        this, [session = session_] { return read_text_file(session, "/var/lib/misc/dnsmasq.leases"); },
        [this, end](const QString &leases) {
            end();
            show_leases(leases);
        },
        [this, end](const Failure &failure) {
            end();
            const auto error = failure_as<FileError>(failure);
            show_failure(
                session_, "Settings | Access Point",
                QString("Error %1 dnsmasq leases file:\n\n%2").arg(error ? error->step : "reading", failure.text()),
                this);
        });
}

// A line looks like "1709298309 dc:a6:32:01:02:03 192.168.42.51 phone 01:dc:a6:32:01:02:03".
void OXATabSettingsAPDhcpLeasesDialog::show_leases(const QString &leases) {
    auto *model = new QStandardItemModel(0, 4, this);
    model->setHorizontalHeaderLabels({"Hostname", "MAC", "IP", "Expiration"});
    for (const QString &line : leases.split('\n')) {
        const QStringList fields = line.trimmed().split(' ');
        if (fields.size() != 5)
            continue;
        const QString expiration =
            QLocale::c().toString(QDateTime::fromSecsSinceEpoch(fields[0].toLongLong()), "yyyy-MM-dd HH:mm:ss");
        QList<QStandardItem *> row;
        for (const QString &text : {fields[3], fields[1], fields[2], expiration})
            row += new QStandardItem(text);
        model->appendRow(row);
    }
    delete view_->model();
    view_->setModel(model);
    const int widths[] = {300, 130, 130, 150};
    for (int i = 0; i < 4; ++i) {
        view_->resizeColumnToContents(i);
        view_->setColumnWidth(i, std::max(view_->columnWidth(i), widths[i]));
    }
}

} // namespace oxa
