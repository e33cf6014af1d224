#include "oxa/settings/server_monitoring.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScrollArea>
#include <QSpinBox>
#include <QVBoxLayout>

#include "core/job.h"
#include "plugin_system/messages.h"
#include "widgets/controls.h"
#include "widgets/readable_color.h"
#include "widgets/secret_row.h"

namespace oxa {

namespace {

const QString TITLE = "Settings | Server Monitoring", SCRIPT = "settings_server_monitoring";
const QString UNREADABLE = "Error occured while processing data returned from script";

void add_named_row(QFormLayout *form, const QString &label, QWidget *field, const QString &label_name) {
    form->addRow(label, field);
    form->labelForField(field)->setObjectName(label_name);
}

QGroupBox *make_table_group(const QString &title, const QString &name, QWidget *table, QPushButton *add,
                            QPushButton *remove_all) {
    auto *group = with_name(new QGroupBox(title), name);
    auto *layout = new QGridLayout(group);
    layout->addWidget(table, 0, 0, 1, 2);
    layout->addWidget(add, 1, 0);
    layout->addWidget(remove_all, 1, 1);
    return group;
}

UidLists read_uids(const nlohmann::ordered_json &found) {
    UidLists lists;
    for (const MonitoredKind &kind : get_monitored_kinds()) {
        QStringList &uids = lists[kind.uids];
        uids.clear();
        for (const auto &uid : found.at(kind.uids))
            uids += QString::fromStdString(uid);
    }
    return lists;
}

} // namespace

OXATabSettingsServerMonitoring::OXATabSettingsServerMonitoring(const BoardContext &board, const ServiceState &services)
    : SettingsPage(board, services),
      label_unsaved_(
          make_notice("Unsaved changes will be lost on next refresh if not saved...", "label_sm_unsaved_changes")),
      area_(make_page_area("sarea_sm")),
      hosts_(with_name(new MonitoredHostTable, "tview_sm_hosts")),
      rules_(with_name(new MonitoringRuleTable(hosts_), "tview_sm_rules")),
      button_remove_all_rules_(with_name(new QPushButton("Remove All Rules"), "pbutton_sm_remove_all_rules")),
      button_remove_all_hosts_(with_name(new QPushButton("Remove All Hosts"), "pbutton_sm_remove_all_hosts")),
      button_refresh_(with_name(new QPushButton("Refresh"), "pbutton_sm_refresh")),
      button_save_(with_name(new QPushButton("Save"), "pbutton_sm_save")),
      check_mail_(with_name(new QCheckBox("Enable Email Notifications"), "chkbox_sm_email_enable")),
      edit_from_(with_name(new QLineEdit, "ledit_sm_email_from")),
      edit_to_(with_name(new QLineEdit, "ledit_sm_email_to")),
      edit_server_(with_name(new QLineEdit, "ledit_sm_email_server")),
      edit_username_(with_name(new QLineEdit, "ledit_sm_email_username")),
      spin_port_(with_name(new QSpinBox, "sbox_sm_email_port")),
      check_tls_(with_name(new QCheckBox, "chkbox_sm_email_tls")) {
    QSizePolicy policy = label_unsaved_->sizePolicy();
    policy.setRetainSizeWhenHidden(true); // keeps the form in place
    label_unsaved_->setSizePolicy(policy);
    label_unsaved_->setWordWrap(false); // word wrap would make the page request the height of its whole content
    set_text_color(label_unsaved_, "red");

    auto *web = new QFormLayout;
    const QString path = image_is_at_least(1, 10) ? "/nagios" : "/nagios3";
    auto *url = with_name(new QLabel("http://<IP address of the OXA Quorb>" + path), "label_sm_url");
    url->setTextFormat(Qt::PlainText);
    url->setTextInteractionFlags(Qt::TextSelectableByMouse);
    add_named_row(web, "Nagios Web Interface URL: ", url, "label");
    auto *login = with_name(new QLabel("nagiosadmin, and the password in the documentation of the image"), "label_4");
    login->setWordWrap(true);
    add_named_row(web, "Default Username and Password:", login, "label_3");

    auto *buttons = new QHBoxLayout;
    buttons->addWidget(button_refresh_);
    buttons->addWidget(button_save_);
    auto *add_rule = with_name(new QPushButton("Add Rule"), "pbutton_sm_add_rule");
    auto *add_host = with_name(new QPushButton("Add Host"), "pbutton_sm_add_host");
    auto *form = new QVBoxLayout(area_->widget());
    form->addWidget(make_table_group("Rule Configuration", "gbox_sm_rules", rules_, add_rule, button_remove_all_rules_),
                    1);
    form->addWidget(make_table_group("Host Configuration", "gbox_sm_hosts", hosts_, add_host, button_remove_all_hosts_),
                    1);
    form->addWidget(group_mail_ = make_mail_group());
    form->addLayout(buttons);
    form->addLayout(web);

    QLabel *notice = make_service_notice("Server monitoring", 6, services.servermonitoring, "label_sm_");
    area_->setVisible(notice->isHidden());
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(notice);
    layout->addWidget(label_unsaved_);
    layout->addLayout(make_lockable(area_, "sm_"), 1);

    connect(rules_, &MonitoringRuleTable::changed, this, &OXATabSettingsServerMonitoring::set_changed);
    connect(hosts_, &MonitoredHostTable::changed, this, &OXATabSettingsServerMonitoring::set_changed);
    connect(hosts_, &MonitoredHostTable::refresh_clicked, this, &OXATabSettingsServerMonitoring::refresh_uids);
    connect(hosts_, &MonitoredHostTable::remove_clicked, this, &OXATabSettingsServerMonitoring::remove_host);
    connect(add_rule, &QPushButton::clicked, this, &OXATabSettingsServerMonitoring::add_rule);
    connect(button_remove_all_rules_, &QPushButton::clicked, this, &OXATabSettingsServerMonitoring::remove_all_rules);
    connect(add_host, &QPushButton::clicked, this, &OXATabSettingsServerMonitoring::open_add_host);
    connect(button_remove_all_hosts_, &QPushButton::clicked, this, &OXATabSettingsServerMonitoring::remove_all_hosts);
    connect(button_refresh_, &QPushButton::clicked, this, &OXATabSettingsServerMonitoring::refresh);
    connect(button_save_, &QPushButton::clicked, this, &OXATabSettingsServerMonitoring::save);
    update_gui();
}

QGroupBox *OXATabSettingsServerMonitoring::make_mail_group() {
    auto *group = with_name(new QGroupBox("Email Configuration"), "gbox_sm_email");
    auto *test = with_name(new QPushButton("Send Test Email"), "pbutton_sm_email_test");
    auto *password = new SecretRow(32767);
    edit_password_ = with_name(password->findChild<QLineEdit *>(), "ledit_sm_email_password");
    edit_password_->setAccessibleName("Password");
    password->findChild<QCheckBox *>()->setObjectName("chkbox_sm_email_password_show");
    spin_port_->setRange(1, 65535);
    spin_port_->setValue(25);
    check_tls_->setChecked(true);

    auto *fields = new QWidget;
    auto *form = new QFormLayout(fields);
    form->setContentsMargins(0, 0, 0, 0);
    add_named_row(form, "From:", edit_from_, "label_sm_email_from");
    add_named_row(form, "To:", edit_to_, "label_sm_email_to");
    add_named_row(form, "Server:", edit_server_, "label_sm_email_server");
    add_named_row(form, "Port:", spin_port_, "label_sm_email_port");
    add_named_row(form, "Username:", edit_username_, "label_sm_email_username");
    add_named_row(form, "Password:", password, "label_sm_email_password");
    add_named_row(form, "SSL/TLS:", check_tls_, "label_sm_email_tls");
    form->addRow("", test);
    fields->hide();
    auto *layout = new QVBoxLayout(group);
    layout->addWidget(check_mail_);
    layout->addWidget(fields);

    connect(check_mail_, &QCheckBox::toggled, this, [this, fields](bool enabled) {
        fields->setVisible(enabled);
        rules_->enable_mail(enabled);
        set_changed();
    });
    for (QLineEdit *edit : {edit_from_, edit_to_, edit_server_, edit_username_, edit_password_})
        connect(edit, &QLineEdit::textEdited, this, &OXATabSettingsServerMonitoring::set_changed);
    connect(spin_port_, qOverload<int>(&QSpinBox::valueChanged), this, &OXATabSettingsServerMonitoring::set_changed);
    connect(check_tls_, &QCheckBox::toggled, this, &OXATabSettingsServerMonitoring::set_changed);
    connect(test, &QPushButton::clicked, this, &OXATabSettingsServerMonitoring::test_mail);
    return group;
}

void OXATabSettingsServerMonitoring::tab_on_focus() {
    if (!area_->isHidden())
        refresh();
}

void OXATabSettingsServerMonitoring::end() {
    end_work();
    update_gui();
}

void OXATabSettingsServerMonitoring::set_changed() {
    if (is_working()) // the page itself is filling its widgets
        return;
    changed_ = true;
    if (rules_->count() == 0)
        check_mail_->setChecked(false);
    update_gui();
}

void OXATabSettingsServerMonitoring::update_gui() {
    label_unsaved_->setVisible(changed_);
    button_save_->setEnabled(changed_ && loaded_);
    button_remove_all_rules_->setEnabled(rules_->count() > 0);
    button_remove_all_hosts_->setEnabled(hosts_->count() > 1);
    group_mail_->setEnabled(rules_->count() > 0);
}

void OXATabSettingsServerMonitoring::ask(const QString &question, std::function<void()> on_yes) {
    const auto go_on = [this, on_yes] {
        if (!is_working())
            on_yes();
    };
    ::ask(this, TITLE, question, go_on, QMessageBox::Yes | QMessageBox::No);
}

void OXATabSettingsServerMonitoring::refresh() {
    if (is_working())
        return;
    loaded_ = false;
    begin_work(button_refresh_, "Refreshing...");
    run(
        SCRIPT, {"GET_LOCALHOST"}, TITLE, "Error occured while getting hostname:",
        [this](const QString &name) {
            default_host_ = name;
            if (name.isEmpty()) {
                show_information(TITLE, "Hostname empty");
                return end();
            }
            run(
                SCRIPT, {"GET"}, TITLE, "Error occured while trying to get existing rules:",
                [this](const QString &text) {
                    Monitoring stored;
                    try {
                        stored = read_monitoring(text);
                    } catch (const std::exception &) {
                        show_error(TITLE, UNREADABLE);
                        return end();
                    }
                    load(stored);
                },
                [this] { end(); });
        },
        [this] {
            default_host_.clear();
            end();
        });
}

void OXATabSettingsServerMonitoring::load(const Monitoring &stored) {
    rules_->clear();
    hosts_->clear();
    std::vector<MonitoredHost> hosts = stored.hosts;
    if (std::ranges::find(hosts, default_host_, &MonitoredHost::name) == hosts.end())
        hosts.insert(hosts.begin(), {default_host_});
    pending_hosts_ = int(hosts.size());
    for (const MonitoredHost &host : hosts) {
        // A host that can't be enumerated is kept, with its rules.
        enumerate(host, [this, host, stored](const std::optional<UidLists> &uids) {
            hosts_->set_uids(host.name, uids.value_or(UidLists()));
            hosts_->add(host, host.name == default_host_);
            if (--pending_hosts_ == 0)
                show_rules(stored);
        });
    }
}

void OXATabSettingsServerMonitoring::show_rules(const Monitoring &stored) {
    for (const MonitoringRule &rule : stored.rules)
        rules_->add(rule);
    if (stored.mail)
        show_mail(*stored.mail);
    loaded_ = true;
    changed_ = false;
    end();
}

void OXATabSettingsServerMonitoring::enumerate(const MonitoredHost &host,
                                               std::function<void(const std::optional<UidLists> &uids)> on_done) {
    run_job(
        this,
        [scripts = board.scripts, host] {
            return read_uids(
                scripts.run_json(SCRIPT, {"ENUMERATE", host.name, QString::number(host.port), host.secret}));
        },
        [on_done](const UidLists &uids) { on_done(uids); },
        [this, on_done](const Failure &failure) {
            const auto error = failure_as<ScriptError>(failure);
            show_failure(board.session, TITLE, error && error->exit_code ? "Enumeration failed" : UNREADABLE);
            on_done({});
        });
}

void OXATabSettingsServerMonitoring::add_rule() {
    const int host = hosts_->find(default_host_);
    if (default_host_.isEmpty() || host < 0)
        return show_error(TITLE, "No localhost found");
    const MonitoredLimits limits{225, 1075};
    rules_->add({ENTER_SERVICE_NAME, hosts_->host(host), &get_monitored_kinds().front(), "", limits, limits});
    set_changed();
}

void OXATabSettingsServerMonitoring::remove_all_rules() {
    ask("This will remove all the rules those do not depend on the default host. Continue?", [this] {
        const int before = rules_->count();
        rules_->remove_those_of([this](int host) { return !hosts_->is_default(host); });
        if (rules_->count() != before)
            set_changed();
    });
}

void OXATabSettingsServerMonitoring::open_add_host() {
    auto *dialog = new OXATabSettingsServerMonitoringAddHostDialog(this);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    connect(dialog, &QDialog::accepted, this, [this, dialog] { add_host(dialog->host()); });
    dialog->open();
}

void OXATabSettingsServerMonitoring::add_host(const MonitoredHost &host) {
    if (hosts_->find(host.name) >= 0)
        return show_error(TITLE, "The host already exists");
    begin_work();
    enumerate(host, [this, host](const std::optional<UidLists> &uids) {
        if (uids) {
            hosts_->set_uids(host.name, *uids);
            hosts_->add(host, false);
        }
        end();
        if (uids)
            set_changed();
    });
}

void OXATabSettingsServerMonitoring::refresh_uids(int row) {
    const MonitoredHost host = hosts_->host(row);
    if (host.name.isEmpty())
        return;
    begin_work();
    enumerate(host, [this, host, row](const std::optional<UidLists> &uids) {
        if (uids) {
            hosts_->set_uids(host.name, *uids);
            rules_->update_uids(row);
        }
        end();
    });
}

void OXATabSettingsServerMonitoring::remove_host(int row) {
    const auto is_host = [this, name = hosts_->host(row).name](int other) { return hosts_->host(other).name == name; };
    if (hosts_->is_used(row))
        ask("There are rules which depend on this host. Deleting this host will also delete all the dependant rules. "
            "Continue?",
            [this, is_host] { remove_hosts(is_host); });
    else
        remove_hosts(is_host);
}

void OXATabSettingsServerMonitoring::remove_all_hosts() {
    ask("This will remove all the hosts except the default host and the rules those depend on these hosts. Continue?",
        [this] { remove_hosts([](int) { return true; }); });
}

// Also removes their rules. Always keeps the default host.
void OXATabSettingsServerMonitoring::remove_hosts(const std::function<bool(int row)> &is_concerned) {
    const auto is_removed = [&](int row) { return !hosts_->is_default(row) && is_concerned(row); };
    rules_->remove_those_of(is_removed);
    for (int row = hosts_->count() - 1; row >= 0; --row) {
        if (is_removed(row))
            hosts_->remove(row);
    }
    set_changed();
}

MonitoringMail OXATabSettingsServerMonitoring::mail() const {
    return {edit_from_->text(),     edit_to_->text(),       edit_server_->text(),   spin_port_->value(),
            edit_username_->text(), edit_password_->text(), check_tls_->isChecked()};
}

std::optional<MonitoringMail> OXATabSettingsServerMonitoring::mail_if_enabled() const {
    return check_mail_->isChecked() ? std::optional(mail()) : std::nullopt;
}

void OXATabSettingsServerMonitoring::show_mail(const MonitoringMail &mail) {
    edit_from_->setText(mail.from);
    edit_to_->setText(mail.to);
    edit_server_->setText(mail.server);
    spin_port_->setValue(mail.port);
    edit_username_->setText(mail.username);
    edit_password_->setText(mail.password);
    check_tls_->setChecked(mail.tls);
    check_mail_->setChecked(true);
}

void OXATabSettingsServerMonitoring::test_mail() {
    if (const QString problem = find_problem(mail()); !problem.isEmpty())
        return show_error(TITLE, problem);
    begin_work();
    run(
        SCRIPT, {"TEST_EMAIL", QString::fromStdString(to_test_json(mail()).dump())}, TITLE,
        "Sending test email failed:",
        [this](const QString &) {
            end();
            show_information(TITLE, "Test email sent successfully");
        },
        [this] { end(); });
}

// Checks names, too, since they can be edited in the table. The board keeps one port and one secret per name.
QString OXATabSettingsServerMonitoring::find_host_problem() const {
    for (int row = 0; row < hosts_->count(); ++row) {
        const MonitoredHost host = hosts_->host(row);
        if (!hosts_->is_used(row))
            continue;
        if (const QString problem = find_problem(host, hosts_->has_authentication(row)); !problem.isEmpty())
            return problem;
        for (int other = 0; other < hosts_->count(); ++other) {
            if (other != row && hosts_->host(other).name == host.name)
                return "The host already exists";
        }
    }
    return {};
}

void OXATabSettingsServerMonitoring::save() {
    QString problem = find_problem(rules_->rules(), mail_if_enabled());
    if (problem.isEmpty())
        problem = find_host_problem();
    if (!problem.isEmpty())
        return show_error(TITLE, problem);

    const auto is_unused = [this](int row) { return !hosts_->is_used(row) && !hosts_->is_default(row); };
    for (int row = 0; row < hosts_->count(); ++row) {
        if (is_unused(row))
            return ask("There are unused hosts which will be lost after a save. Continue?", [this, is_unused] {
                remove_hosts(is_unused);
                apply();
            });
    }
    apply();
}

void OXATabSettingsServerMonitoring::apply() {
    const auto rules = rules_->rules();
    const QStringList arguments =
        rules.empty() ? QStringList{"APPLY_EMPTY"}
                      : QStringList{"APPLY", QString::fromStdString(to_json(rules, mail_if_enabled()).dump())};
    begin_work(button_save_, "Saving...");
    run(
        SCRIPT, arguments, TITLE, "Error occured while saving and applying rules:",
        [this](const QString &) {
            changed_ = false;
            end();
            show_information(TITLE, "Rules saved and applied successfully");
            refresh();
        },
        [this] { end(); });
}

OXATabSettingsServerMonitoringAddHostDialog::OXATabSettingsServerMonitoringAddHostDialog(QWidget *parent)
    : QDialog(parent),
      edit_host_(with_name(new QLineEdit, "ledit_sm_add_host_host")),
      spin_port_(with_name(new QSpinBox, "sbox_sm_add_host_port")),
      check_authentication_(with_name(new QCheckBox, "chkbox_sm_add_host_authentication")),
      edit_secret_(with_name(new QLineEdit, "ledit_sm_add_host_secret")) {
    setWindowTitle("Add Host");
    spin_port_->setRange(1, 65535);
    spin_port_->setValue(4223);
    edit_secret_->setEchoMode(QLineEdit::Password);
    auto *add = with_name(new QPushButton("Add"), "pbutton_sm_add_host_add");
    auto *cancel = with_name(new QPushButton("Cancel"), "pbutton_sm_add_host_cancel");

    auto *form = new QFormLayout(this);
    form->addRow("Host:", edit_host_);
    form->addRow("Port:", spin_port_);
    form->addRow("Authentication:", check_authentication_);
    add_named_row(form, "Secret:", edit_secret_, "label_sm_add_host_secret");
    auto *buttons = new QHBoxLayout;
    buttons->addWidget(add);
    buttons->addWidget(cancel);
    form->addRow(buttons);
    show_row(edit_secret_, false);

    connect(check_authentication_, &QCheckBox::toggled, this, [this](bool checked) {
        edit_secret_->clear();
        show_row(edit_secret_, checked);
    });
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(add, &QPushButton::clicked, this, [this] {
        const QString problem = find_problem(host(), check_authentication_->isChecked());
        if (problem.isEmpty())
            accept();
        else
            show_error(TITLE, problem, this);
    });
}

MonitoredHost OXATabSettingsServerMonitoringAddHostDialog::host() const {
    return {edit_host_->text().trimmed(), spin_port_->value(), edit_secret_->text()};
}

} // namespace oxa
