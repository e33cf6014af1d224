#pragma once

#include <vector>

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QSpinBox>

#include "core/host_infos.h"

// Input fields for the host to connect to. They edit the list of known hosts, each with its own port and secret.
class HostFields : public QWidget {
    Q_OBJECT

public:
    explicit HostFields(std::vector<HostInfo> host_infos, QWidget *parent = nullptr);

    // Returns the host to connect to. The port and secret of a known host are used even if its name was typed.
    HostInfo choose();
    const std::vector<HostInfo> &host_infos() const { return host_infos_; } // the most recent first

    // Makes the connected host the first one in the list. Adds it if it is new.
    void move_to_front(const HostInfo &connected);
    void set_editable(bool editable);

signals:
    void return_pressed();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    HostInfo read_fields() const;
    int find_row(const QString &host) const;
    void host_index_changed(int index);
    void update_current_host_info();
    void different_port_state_changed(bool different);
    void authentication_state_changed(bool use);

    std::vector<HostInfo> host_infos_; // one for each row of the selector
    bool host_index_changing_ = false; // the fields are being filled, not edited

    QComboBox *combo_host_ = new QComboBox;
    QLabel *label_default_port_ = new QLabel(QString("%1 (Default)").arg(DEFAULT_PORT));
    QSpinBox *spin_port_ = new QSpinBox;
    QCheckBox *check_different_port_ = new QCheckBox("Use Different Port");
    QCheckBox *check_authentication_ = new QCheckBox("Use Authentication");
    QLabel *label_secret_ = new QLabel("Secret:");
    QLineEdit *edit_secret_ = new QLineEdit;
    QCheckBox *check_secret_show_ = new QCheckBox("Show Characters");
    QCheckBox *check_remember_secret_ = new QCheckBox("Remember Secret");
};
