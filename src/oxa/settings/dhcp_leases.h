#pragma once

#include <QDialog>

#include "oxa/board/session.h"

class QPushButton;
class QTreeView;

namespace oxa {

// The clients of the board's access point that have got an address from its DHCP server.
class OXATabSettingsAPDhcpLeasesDialog final : public QDialog {
    Q_OBJECT

public:
    OXATabSettingsAPDhcpLeasesDialog(QWidget *parent, const Session &session);

private:
    void refresh();
    void show_leases(const QString &leases);

    const Session session_;
    QTreeView *const view_;
    QPushButton *const button_refresh_;
};

} // namespace oxa
