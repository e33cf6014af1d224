#include "oxa/settings/network.h"

#include <algorithm>

#include <QCheckBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QInputDialog>
#include <QLabel>
#include <QPushButton>
#include <QRegularExpression>
#include <QScrollArea>

#include "core/attempt.h"
#include "core/characters.h"
#include "core/job.h"
#include "oxa/settings/hidden_network.h"
#include "plugin_system/messages.h"
#include "widgets/controls.h"
#include "widgets/secret_row.h"

namespace oxa {

using nlohmann::json;

static const QString TITLE = "Settings | Network";

OXATabSettingsNetwork::OXATabSettingsNetwork(const BoardContext &board, const ServiceState &services)
    : SettingsPage(board, services),
      backend_(NetworkBackend::make(board)),
      is_access_point_(services.ap && image_is_at_least(1, 4)),
      status_(new NetworkStatus(board, backend_->traits.status_script)) {
    QLabel *notice =
        make_notice("Network configuration is disabled while access point service is enabled.", "label_net_disabled");
    QScrollArea *area = make_page_area("sarea_net");
    auto *groups = new QVBoxLayout(area->widget());
    groups->addWidget(status_);
    groups->addWidget(make_configuration_group());
    groups->addWidget(make_functions_group());
    groups->addStretch();
    notice->setVisible(is_access_point_);
    area->setVisible(!is_access_point_);

    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(notice);
    layout->addWidget(area);
    slot_cbox_net_intf_current_idx_changed();
}

QGroupBox *OXATabSettingsNetwork::make_configuration_group() {
    auto *configuration = with_name(new QWidget, "widget_net_config");
    choice_ = with_name(new QComboBox, "cbox_net_intf");
    list_ = new NetworkList(backend_->traits.channel_title);
    button_scan_ = with_name(new QPushButton("Scan"), "pbutton_net_wireless_scan");
    button_refresh_ = with_name(new QPushButton("Refresh"), "pbutton_net_conf_refresh");
    button_connect_ = with_name(new QPushButton("Connect"), "pbutton_net_connect");

    wireless_ = new QWidget;
    auto *networks = new QVBoxLayout(wireless_);
    networks->setContentsMargins(0, 0, 0, 0);
    networks->addWidget(list_);
    networks->addWidget(button_scan_, 0, Qt::AlignRight);

    auto *form = new QFormLayout(configuration);
    form->setContentsMargins(0, 0, 0, 0);
    add_row(form, "Interfaces:", choice_);
    add_row(form, "Access Points:", wireless_);
    key_ = add_key_row(form, "ledit_net_wireless_key", "chkbox_net_wireless_key_show");
    address_ = new AddressRows(form, {.choice = "cbox_net_conftype",
                                      .ip = "sbox_net_ip",
                                      .mask = "sbox_net_mask",
                                      .gateway = "sbox_net_gw",
                                      .dns = "sbox_net_dns",
                                      .first_box = 1});
    auto *buttons = new QHBoxLayout;
    buttons->addWidget(button_refresh_);
    buttons->addWidget(button_connect_);
    form->addRow(buttons);

    auto *group = with_name(new QGroupBox("Configuration"), "gbox_net_config");
    group->setLayout(make_lockable(configuration, "", "widget_working_please_wait"));

    connect(choice_, qOverload<int>(&QComboBox::currentIndexChanged), this,
            &OXATabSettingsNetwork::slot_cbox_net_intf_current_idx_changed);
    connect(list_, &QTreeWidget::itemSelectionChanged, this,
            &OXATabSettingsNetwork::slot_tree_net_wireless_ap_selection_changed);
    connect(button_scan_, &QPushButton::clicked, this, &OXATabSettingsNetwork::slot_pbutton_net_wireless_scan_clicked);
    connect(button_refresh_, &QPushButton::clicked, this, &OXATabSettingsNetwork::slot_network_conf_refresh_clicked);
    connect(button_connect_, &QPushButton::clicked, this, &OXATabSettingsNetwork::slot_network_connect_clicked);
    return group;
}

QGroupBox *OXATabSettingsNetwork::make_functions_group() {
    auto *functions = with_name(new QWidget, "widget_net_adv_functions");
    button_hostname_ = with_name(new QPushButton("Change Hostname"), "pbutton_net_conf_change_hostname");
    button_hidden_ = with_name(new QPushButton("Connect to Hidden Network"), "pbutton_net_wireless_connect_hidden");
    auto *hint = with_name(new QLabel("The Change Hostname feature requires Image Version >= 1.7"),
                           "label_net_conf_change_hostname_hint");
    hint->setWordWrap(true);
    const bool can_change_hostname = image_is_at_least(1, 7);
    button_hostname_->setEnabled(can_change_hostname);
    hint->setVisible(!can_change_hostname);

    auto *buttons = new QHBoxLayout;
    buttons->addWidget(button_hostname_);
    buttons->addWidget(button_hidden_);
    auto *column = new QVBoxLayout(functions);
    column->setContentsMargins(0, 0, 0, 0);
    column->addLayout(buttons);
    column->addWidget(hint);
    lock_while_working(functions);
    auto *group = with_name(new QGroupBox("Advanced Functions"), "gbox_net_adv_functions");
    (new QVBoxLayout(group))->addWidget(functions);

    connect(button_hostname_, &QPushButton::clicked, this, &OXATabSettingsNetwork::slot_change_hostname_clicked);
    connect(button_hidden_, &QPushButton::clicked, this, &OXATabSettingsNetwork::slot_wireless_connect_hidden_clicked);
    return group;
}

void OXATabSettingsNetwork::tab_on_focus() {
    focused_ = true;
    if (is_access_point_)
        return;
    status_->start();
    if (!is_working())
        slot_network_conf_refresh_clicked();
}

// Stops a refresh, since its result is no longer needed. Jobs that change the board continue.
void OXATabSettingsNetwork::tab_off_focus() {
    focused_ = false;
    status_->stop();
    if (is_working_at(button_refresh_)) {
        refresh_.request_stop();
        end_work();
    }
}

std::vector<OXATabSettingsNetwork::Interface> OXATabSettingsNetwork::parse_interfaces(const json &record) {
    std::vector<Interface> interfaces;
    for (const bool is_wireless : {true, false})
        for (const json &name : record.at(is_wireless ? "wireless" : "wired"))
            interfaces.push_back({QString::fromStdString(name), is_wireless});
    return interfaces;
}

void OXATabSettingsNetwork::slot_network_conf_refresh_clicked() {
    begin_work(button_refresh_, "Refreshing...");
    const auto tell_of_scan = in_gui_thread(this, [this] {
        begin_work(button_scan_, "Scanning...");
        list_->show_scanning();
    });
    refresh_ = run_job(
        this,
        [scripts = board.scripts, read_configs = backend_->reader(), traits = backend_->traits, tell_of_scan] {
            const auto get_record = [&](const QString &script) {
                const json record = scripts.run_json(script);
                if (!record.is_object())
                    throw std::runtime_error("Received invalid data");
                return record;
            };
            Refreshed refreshed;
            try {
                refreshed.configs = read_configs(refreshed.error);
                refreshed.status = attempt("Error executing network status script:\n\n",
                                           [&] { return get_record(traits.status_script); });
                refreshed.interfaces = attempt("Error executing network get interfaces script:\n\n", [&] {
                    return parse_interfaces(get_record("settings_network_get_interfaces"));
                });
                if (traits.tells_of_quick_scan)
                    tell_of_scan();
                refreshed.networks = attempt("Error executing wireless scan cache script:\n\n", [&] {
                    return parse_networks(scripts.run_json(traits.known_networks_script));
                });
            } catch (const std::exception &error) {
                refreshed.error = error.what();
            }
            return refreshed;
        },
        [this](const Refreshed &refreshed) {
            end_work();
            backend_->set_configs(refreshed.configs);
            if (refreshed.interfaces)
                update_network_gui(refreshed);
            else
                update_connect_button_state();
            if (!refreshed.error.isEmpty())
                show_failure(board.session, TITLE, refreshed.error);
        });
}

void OXATabSettingsNetwork::update_network_gui(const Refreshed &refreshed) {
    status_->show_record(refreshed.status);
    interfaces_ = *refreshed.interfaces;
    const bool has_wireless = std::ranges::any_of(interfaces_, &Interface::is_wireless);
    if (refreshed.networks)
        list_->show_networks(has_wireless ? *refreshed.networks : std::vector<FoundNetwork>());

    const json interface = refreshed.status.value("cstat_intf_active", json());
    const json active = interface.is_object() ? interface.value("name", json()) : json();
    const auto found = std::ranges::find_if(
        interfaces_, [&](const Interface &interface) { return active == interface.name.toStdString(); });
    {
        const QSignalBlocker blocker(choice_);
        choice_->clear();
        for (const auto &[name, is_wireless] : interfaces_)
            choice_->addItem(name + (is_wireless ? " : Wireless" : " : Wired"));
        if (interfaces_.empty())
            choice_->addItem("No interfaces available");
        choice_->setCurrentIndex(found == interfaces_.end() ? 0 : int(found - interfaces_.begin()));
    }
    choice_->setEnabled(!interfaces_.empty());
    slot_cbox_net_intf_current_idx_changed();
}

const OXATabSettingsNetwork::Interface *OXATabSettingsNetwork::current_interface() const {
    const int index = choice_->currentIndex();
    return index >= 0 && index < int(interfaces_.size()) ? &interfaces_[size_t(index)] : nullptr;
}

void OXATabSettingsNetwork::slot_cbox_net_intf_current_idx_changed() {
    const Interface *interface = current_interface();
    const bool is_wireless = interface && interface->is_wireless;
    show_row(wireless_, is_wireless);
    button_hidden_->setEnabled(is_wireless);
    if (is_wireless)
        return slot_tree_net_wireless_ap_selection_changed();

    show_row(key_, false);
    address_->set_shown(interface);
    const bool is_known = interface && interface->name == backend_->wired_interface();
    address_->set_address(is_known ? backend_->wired_settings() : AddressSettings());
    update_connect_button_state();
}

void OXATabSettingsNetwork::slot_tree_net_wireless_ap_selection_changed() {
    update_connect_button_state();
    const Interface *interface = current_interface();
    if (!interface || !interface->is_wireless)
        return;
    const bool is_shown = list_->has_networks() || is_working(); // keeps the rows in place during a scan
    show_row(key_, is_shown);
    address_->set_shown(is_shown);
    key_->findChild<QCheckBox *>()->setChecked(false);

    const WirelessNetwork *network = list_->selected();
    const bool takes_key =
        network && (network->encryption == Encryption::wpa1 || network->encryption == Encryption::wpa2);
    const WirelessSettings settings = network ? backend_->wireless_settings(*network) : WirelessSettings();
    key_->setEnabled(takes_key);
    key_->set_secret(takes_key ? settings.key : QString());
    address_->set_address(settings.address);
}

void OXATabSettingsNetwork::update_connect_button_state() {
    const Interface *interface = current_interface();
    button_connect_->setEnabled(interface && (!interface->is_wireless || list_->has_networks()));
}

void OXATabSettingsNetwork::slot_pbutton_net_wireless_scan_clicked() {
    const Interface *interface = current_interface();
    if (!interface || !interface->is_wireless)
        return show_error(TITLE, "Scan only possible for wireless interfaces.");
    std::function<nlohmann::ordered_json()> scan;
    try {
        scan = backend_->scan(interface->name);
    } catch (const std::exception &error) {
        return show_error(TITLE, QString("Wireless scan failed:\n\n") + error.what());
    }

    begin_work(button_scan_, "Scanning...");
    list_->show_scanning();
    slot_tree_net_wireless_ap_selection_changed();
    run_job(
        this, [scan] { return parse_networks(scan()); },
        [this](const std::vector<FoundNetwork> &networks) {
            end_work();
            if (!focused_)
                return;
            list_->show_networks(networks);
            slot_tree_net_wireless_ap_selection_changed();
        },
        [this](const Failure &failure) {
            end_work();
            slot_tree_net_wireless_ap_selection_changed();
            if (focused_)
                show_failure(board.session, TITLE, "Wireless scan failed:\n\n" + failure.text());
        });
}

bool OXATabSettingsNetwork::check_get_ap_item() {
    const WirelessNetwork *network = list_->selected();
    const QString problem = !network                                         ? "Configure an access point first."
                            : network->encryption == Encryption::unsupported ? "Encryption method not supported."
                            : network->encryption != Encryption::open        ? find_key_problem(key_->secret())
                                                                             : "";
    if (!problem.isEmpty())
        show_error(TITLE, problem);
    return problem.isEmpty();
}

void OXATabSettingsNetwork::slot_network_connect_clicked() {
    const Interface *interface = current_interface();
    if (!interface || (interface->is_wireless && !check_get_ap_item()))
        return;
    if (const QString problem = address_->find_problem(); !problem.isEmpty())
        return show_error(TITLE, problem);
    save_and_apply(
        [&] {
            return interface->is_wireless
                       ? backend_->connect_wireless(interface->name, *list_->selected(),
                                                    {.key = key_->secret(), .address = address_->address()})
                       : backend_->connect_wired(interface->name, address_->address());
        },
        backend_->traits.is_silent_on_connects);
}

void OXATabSettingsNetwork::slot_wireless_connect_hidden_clicked() {
    auto *dialog = new OXATabSettingsNetworkWirelessConnectHidden(this);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    connect(dialog, &QDialog::accepted, this, [this, dialog] {
        const Interface *interface = current_interface();
        if (interface && interface->is_wireless)
            save_and_apply(
                [&] { return backend_->connect_wireless(interface->name, dialog->network(), dialog->settings()); },
                false);
    });
    dialog->open();
}

void OXATabSettingsNetwork::save_and_apply(const std::function<NetworkBackend::Job()> &make_job, bool is_silent) {
    NetworkBackend::Job job;
    try {
        job = make_job();
    } catch (const std::invalid_argument &problem) {
        return show_error(TITLE, QString("Error saving configuration:\n\n") + problem.what());
    } catch (const std::exception &) {
        return show_error(TITLE, "Error saving configuration.");
    }
    begin_work(button_connect_, "Connecting...");
    status_->set_connecting(is_silent);
    const auto end = [this] {
        status_->set_connecting(false);
        end_work();
    };
    change_network(
        TITLE, job,
        [this, end] {
            end();
            show_information(TITLE, "Configuration saved.");
            if (focused_)
                slot_network_conf_refresh_clicked();
        },
        [this, end](const Failure &failure) {
            end();
            const bool is_saved = failure_as<ScriptError>(failure).has_value();
            show_failure(board.session, TITLE,
                         is_saved ? "Error saving configuration:\n\n" + failure.text()
                                  : QString("Error saving configuration."));
        });
}

void OXATabSettingsNetwork::slot_change_hostname_clicked() {
    auto *dialog = new QInputDialog(this);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setWindowTitle("Change Hostname");
    dialog->setLabelText("Hostname:");
    dialog->setTextValue(status_->hostname().value_or(""));
    connect(dialog, &QInputDialog::textValueSelected, this, &OXATabSettingsNetwork::change_hostname);
    dialog->open();
}

void OXATabSettingsNetwork::change_hostname(const QString &name) {
    static const QRegularExpression PATTERN("^(?!-)[A-Za-z0-9-]{1,63}(?<!-)$");
    const std::optional<QString> old_name = status_->hostname();
    if (name.isEmpty() || name == old_name)
        return;
    if (!is_ascii(name))
        return show_error(TITLE, "Hostname contains non ASCII characters.");
    if (name.contains(' '))
        return show_error(TITLE, "Hostname contains blank spaces.");
    if (!PATTERN.match(name).hasMatch())
        return show_error(TITLE, "Hostname may only contain letters, digits and, between them, hyphens.");
    if (!old_name)
        return show_error(TITLE, "The current hostname is not known yet.");

    begin_work(button_hostname_, "Changing Hostname...");
    run_job(
        this,
        [scripts = board.scripts, old_name = *old_name, name] {
            scripts.run("settings_network_change_hostname", {old_name, name});
        },
        [this] {
            end_work();
            if (focused_)
                slot_network_conf_refresh_clicked();
        },
        [this](const Failure &failure) {
            end_work();
            if (focused_)
                show_failure(board.session, TITLE, "Error occured while changing hostname:\n\n" + failure.text());
        });
}

} // namespace oxa
