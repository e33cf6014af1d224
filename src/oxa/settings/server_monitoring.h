#pragma once

#include <QDialog>

#include "oxa/settings/monitoring_tables.h"
#include "oxa/settings/settings_page.h"

class QGroupBox;
class QPushButton;
class QScrollArea;

namespace oxa {

// Edits the rules by which Nagios on the board monitors Quorblets, and its mail settings.
class OXATabSettingsServerMonitoring final : public SettingsPage {
    Q_OBJECT

public:
    OXATabSettingsServerMonitoring(const BoardContext &board, const ServiceState &services);

    void tab_on_focus() override;
    void tab_off_focus() override {}

private:
    QGroupBox *make_mail_group();

    void refresh();
    void load(const Monitoring &stored);
    void show_rules(const Monitoring &stored);
    // Asks a host for the UIDs of its Quorblets. If that fails, shows a message and passes nullopt to on_done.
    void enumerate(const MonitoredHost &host, std::function<void(const std::optional<UidLists> &uids)> on_done);

    void add_rule();
    void remove_all_rules();
    void open_add_host();
    void add_host(const MonitoredHost &host);
    void refresh_uids(int row);
    void remove_host(int row);
    void remove_all_hosts();
    void remove_hosts(const std::function<bool(int row)> &is_concerned);
    void test_mail();
    void save();
    void apply();

    QString find_host_problem() const;
    std::optional<MonitoringMail> mail_if_enabled() const;
    MonitoringMail mail() const;
    void show_mail(const MonitoringMail &mail);

    void ask(const QString &question, std::function<void()> on_yes);
    void end();
    void set_changed();
    void update_gui();

    QLabel *const label_unsaved_;
    QScrollArea *const area_;
    MonitoredHostTable *const hosts_;
    MonitoringRuleTable *const rules_;
    QPushButton *const button_remove_all_rules_, *const button_remove_all_hosts_;
    QPushButton *const button_refresh_, *const button_save_;
    QGroupBox *group_mail_ = nullptr;
    QCheckBox *const check_mail_;
    QLineEdit *const edit_from_, *const edit_to_, *const edit_server_, *const edit_username_;
    QSpinBox *const spin_port_;
    QLineEdit *edit_password_ = nullptr;
    QCheckBox *const check_tls_;

    QString default_host_; // the board's hostname; empty if it is unknown
    bool loaded_ = false;  // if false, saving would overwrite rules that weren't read
    bool changed_ = false;
    int pending_hosts_ = 0; // not enumerated yet
};

// Asks for a host to monitor. Call open(), and host() once the dialog is accepted.
class OXATabSettingsServerMonitoringAddHostDialog final : public QDialog {
    Q_OBJECT

public:
    explicit OXATabSettingsServerMonitoringAddHostDialog(QWidget *parent);

    MonitoredHost host() const;

private:
    QLineEdit *const edit_host_;
    QSpinBox *const spin_port_;
    QCheckBox *const check_authentication_;
    QLineEdit *const edit_secret_;
};

} // namespace oxa
