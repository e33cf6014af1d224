#include "oxa/settings/access_point.h"

#include <algorithm>
#include <optional>

#include <QComboBox>
#include <QFormLayout>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QScrollArea>
#include <QSignalBlocker>
#include <QVBoxLayout>

#include "core/characters.h"
#include "core/job.h"
#include "oxa/board/file.h"
#include "oxa/settings/address_rows.h"
#include "oxa/settings/dhcp_leases.h"
#include "plugin_system/messages.h"
#include "widgets/address_edit.h"
#include "widgets/controls.h"
#include "widgets/secret_row.h"
#include "widgets/utilities.h"

namespace oxa {

namespace {

const QString TITLE = "Settings | Access Point", DEFAULT_DOMAIN = "oxa";
const QString DEFAULT_IP = "192.168.42.1", DEFAULT_MASK = "255.255.255.0";
constexpr int AP_INTERFACE_IP_USER_ROLE = Qt::UserRole + 1, AP_INTERFACE_MASK_USER_ROLE = Qt::UserRole + 2;

struct ConfigLine {
    QString key, value; // value is everything after "=", untrimmed
};

std::vector<ConfigLine> parse_lines(const QString &config) {
    std::vector<ConfigLine> lines;
    for (const QString &line : config.split('\n')) {
        if (line.contains('='))
            lines.push_back({line.section('=', 0, 0).trimmed(), line.section('=', 1)});
    }
    return lines;
}

// State of the access point, as printed by the script settings_ap_status.
struct Status {
    bool first_time, incomplete_config, hardware_or_config_problem;

    static Status parse(const nlohmann::ordered_json &json) { // throws json::exception
        return {json.at("ap_first_time"), json.at("ap_incomplete_config"), json.at("ap_hardware_or_config_problem")};
    }
    bool is_active() const { return !incomplete_config && !hardware_or_config_problem; }
    QString text() const {
        return is_active()         ? "Active"
               : first_time        ? "Inactive - Select an interface and click save"
               : incomplete_config ? "Inactive - Incomplete configuration, check your configuration and click save"
                                   : "Inactive - Hardware not supported or wrong configuration";
    }
};

IpEdit::Address parse_address(const QString &text) { // throws if text isn't an address
    static const QRegularExpression PATTERN(R"(^\s*(\d{1,3})\.(\d{1,3})\.(\d{1,3})\.(\d{1,3})\s*$)");
    const QRegularExpressionMatch match = PATTERN.match(text);
    IpEdit::Address address;
    for (size_t i = 0; i < address.size(); ++i) {
        const int byte = match.captured(int(i) + 1).toInt();
        if (!match.hasMatch() || byte > 255)
            throw std::runtime_error(("\"" + text + "\" is not an address").toStdString());
        address[i] = uint8_t(byte);
    }
    return address;
}

std::string text_of(const IpEdit *edit) {
    return to_text(edit->address()).toStdString();
}

IpEdit *add_address(QFormLayout *form, const QString &label, const QString &name) {
    auto *edit = add_row(form, label, new IpEdit);
    edit->set_names(name);
    return edit;
}

} // namespace

// Result of read_board(), with the messages for what has failed. Files and interfaces that couldn't be read are
// nullopt. A file that doesn't exist is an empty text.
struct OXATabSettingsAP::Refreshed {
    nlohmann::ordered_json status = {};
    std::optional<QString> hostapd = {}, dnsmasq = {};
    std::optional<nlohmann::ordered_json> interfaces = {};
    QStringList errors = {};
};

OXATabSettingsAP::OXATabSettingsAP(const BoardContext &board, const ServiceState &services)
    : SettingsPage(board, services), area_(make_page_area("sarea_ap")) {
    add_buttons(make_form());
    QLabel *notice = make_service_notice("Access point", 4, services.ap, "label_ap_");
    area_->setVisible(notice->isHidden());
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(notice);
    layout->addLayout(make_lockable(area_, ""));
    show_dnsmasq(""); // defaults, until the board's file is read, or if it has none
    update_ui_state();
}

QFormLayout *OXATabSettingsAP::make_form() {
    auto *form = new QFormLayout(area_->widget());
    label_status_ = add_row(form, "Status:", with_name(new QLabel("-"), "label_ap_status"));
    label_status_->setTextFormat(Qt::PlainText);
    form->addRow(make_line());

    combo_interface_ = add_row(form, "Interface:", with_name(new QComboBox, "cbox_ap_interface"));
    ip_ = add_address(form, "IP:", "sbox_ap_intf_ip");
    mask_ = add_address(form, "Subnet Mask:", "sbox_ap_intf_mask");
    ssid_ = with_name(new QLineEdit, "ledit_ap_ssid");
    ssid_->setAccessibleName("SSID");
    check_hidden_ = with_name(new QCheckBox("Hidden"), "chkbox_ap_ssid_hidden");
    auto *ssid_row = add_row(form, "SSID:", new QWidget);
    auto *ssid_layout = new QHBoxLayout(ssid_row);
    ssid_layout->setContentsMargins(0, 0, 0, 0);
    ssid_layout->addWidget(ssid_);
    ssid_layout->addWidget(check_hidden_);
    auto *key_row = add_key_row(form, "ledit_ap_wpa_key", "chkbox_ap_wpa_key_show");
    wpa_key_ = key_row->findChild<QLineEdit *>();
    channel_ = add_row(form, "Channel:", with_name(new QSpinBox, "sbox_ap_channel"));
    channel_->setRange(1, 13);
    QFrame *line = make_line();
    form->addRow(line);

    check_dns_dhcp_ = with_name(new QCheckBox("Enable DNS/DHCP"), "chkbox_ap_enable_dns_dhcp");
    form->addRow("", check_dns_dhcp_);
    domain_ = add_row(form, "DNS Domain:", with_name(new QLineEdit(DEFAULT_DOMAIN), "ledit_ap_domain"));
    pool_start_ = add_address(form, "DHCP Pool Start:", "sbox_ap_pool_start");
    pool_end_ = add_address(form, "DHCP Pool End:", "sbox_ap_pool_end");
    pool_mask_ = add_address(form, "DHCP Subnet Mask:", "sbox_ap_pool_mask");
    QFrame *last_line = make_line();
    form->addRow(last_line);

    interface_rows_ = {combo_interface_, ip_, mask_, ssid_row, key_row, channel_, check_dns_dhcp_};
    lines_ = {line, last_line};
    dhcp_rows_ = {domain_, pool_start_, pool_end_, pool_mask_};
    connect(combo_interface_, qOverload<int>(&QComboBox::currentIndexChanged), this,
            &OXATabSettingsAP::show_interface_address);
    connect(check_dns_dhcp_, &QCheckBox::toggled, this, &OXATabSettingsAP::update_ui_state);
    return form;
}

void OXATabSettingsAP::add_buttons(QFormLayout *form) {
    button_refresh_ = with_name(new QPushButton("Refresh"), "pbutton_ap_refresh");
    button_leases_ = with_name(new QPushButton("Show DHCP Leases"), "pbutton_ap_show_dhcp_leases");
    button_save_ = with_name(new QPushButton("Save"), "pbutton_ap_save");
    auto *buttons = new QHBoxLayout;
    for (QPushButton *button : {button_refresh_, button_leases_, button_save_})
        buttons->addWidget(button);
    form->addRow(buttons);
    connect(button_refresh_, &QPushButton::clicked, this, &OXATabSettingsAP::refresh);
    connect(button_leases_, &QPushButton::clicked, this,
            [this] { (new OXATabSettingsAPDhcpLeasesDialog(this, board.session))->open(); });
    connect(button_save_, &QPushButton::clicked, this, &OXATabSettingsAP::save);
}

void OXATabSettingsAP::update_ui_state() {
    const bool has_interface = combo_interface_->count() > 0, has_dhcp = has_interface && check_dns_dhcp_->isChecked();
    for (QWidget *row : interface_rows_)
        show_row(row, has_interface);
    for (QWidget *line : lines_)
        line->setVisible(has_interface);
    for (QWidget *row : dhcp_rows_)
        show_row(row, has_dhcp);
    button_leases_->setVisible(has_dhcp);
}

void OXATabSettingsAP::tab_on_focus() {
    focused_ = true;
    if (!area_->isHidden() && !is_working())
        refresh();
}

void OXATabSettingsAP::tab_off_focus() {
    focused_ = false;
    if (is_working_at(button_refresh_)) {
        refresh_.request_stop();
        end_work();
    }
}

OXATabSettingsAP::Refreshed OXATabSettingsAP::read_board(const Session &session, const ScriptRunner &scripts) {
    Refreshed board{.status = scripts.run_json("settings_ap_status")};
    const auto read = [&](const QString &path) -> std::optional<QString> {
        try {
            return read_text_file(session, path);
        } catch (const FileError &error) {
            board.errors += QString("Error %1 %2 file:\n\n%3").arg(error.step, path.section('/', -1), error.what());
            return error.code == QuorbOXA::ERROR_CODE_DOES_NOT_EXIST ? std::optional(QString()) : std::nullopt;
        }
    };
    board.hostapd = read("/etc/hostapd/hostapd.conf");
    board.dnsmasq = read("/etc/dnsmasq.conf");
    try {
        if (board.hostapd)
            board.interfaces = scripts.run_json("settings_ap_get_interfaces");
    } catch (const std::exception &error) {
        board.errors += QString("Error getting access point interfaces:\n\n") + error.what();
    }
    return board;
}

void OXATabSettingsAP::refresh() {
    begin_work(button_refresh_, "Refreshing...");
    refresh_ = run_job(
        this, [session = board.session, scripts = board.scripts] { return read_board(session, scripts); },
        [this](const Refreshed &refreshed) {
            end_work();
            show_board(refreshed);
        },
        [this](const Failure &failure) {
            end_work();
            label_status_->setText("-");
            button_save_->setEnabled(false);
            show_failure(board.session, TITLE, "Error checking access point mode:\n\n" + failure.text());
        });
}

void OXATabSettingsAP::show_board(const Refreshed &refreshed) {
    QStringList errors = refreshed.errors;
    bool is_understood = refreshed.hostapd && refreshed.dnsmasq;
    const auto attempt = [&](const char *file, const auto &show) {
        try {
            show();
        } catch (const std::exception &error) {
            errors += QString("Error parsing %1 file:\n\n%2").arg(file, error.what());
            is_understood = false;
        }
    };
    try {
        label_status_->setText(Status::parse(refreshed.status).text());
    } catch (const nlohmann::json::exception &) {
        label_status_->setText("-");
        errors.prepend("Error checking access point mode.");
    }
    if (refreshed.hostapd && !refreshed.hostapd->isEmpty())
        attempt("hostapd.conf", [&] { show_hostapd(*refreshed.hostapd); });
    if (refreshed.dnsmasq && !refreshed.dnsmasq->isEmpty())
        attempt("dnsmasq.conf", [&] { show_dnsmasq(*refreshed.dnsmasq); });
    is_understood_ = is_understood;
    button_save_->setEnabled(refreshed.hostapd && refreshed.dnsmasq); // since saving replaces both files
    if (refreshed.interfaces) {
        QString configured;
        for (const auto &[key, value] : parse_lines(*refreshed.hostapd)) {
            if (key == "interface")
                configured = value.trimmed();
        }
        try {
            show_interfaces(*refreshed.interfaces, configured);
        } catch (const std::exception &) {
            errors += "Error getting access point interfaces:\n\nThe answer has an unknown format";
        }
    }
    update_ui_state();
    for (const QString &error : errors)
        show_failure(board.session, TITLE, error);
}

void OXATabSettingsAP::show_hostapd(const QString &config) {
    QString ssid, channel = "1", hidden = "0", wpa_key;
    for (const auto &[key, value] : parse_lines(config)) {
        if (key == "ssid")
            ssid = value;
        else if (key == "channel")
            channel = value.trimmed();
        else if (key == "ignore_broadcast_ssid")
            hidden = value.trimmed();
        else if (key == "wpa_passphrase")
            wpa_key = value;
    }
    ssid_->setText(ssid);
    static const QRegularExpression NUMBER("^\\d+"); // hostapd ignores the rest of the line
    check_hidden_->setChecked(NUMBER.match(hidden).captured().toInt() != 0);
    wpa_key_->setText(wpa_key);
    const QString number = NUMBER.match(channel).captured();
    channel_->setValue(number.toInt());
    if (number.isEmpty())
        throw std::runtime_error(("The channel \"" + channel + "\" is not a number").toStdString());
}

void OXATabSettingsAP::show_dnsmasq(const QString &config) {
    static const QRegularExpression COMMENT("\\s#.*"), BLANK("\\s"), ADDRESS("^\\d+(\\.\\d+){3}$");
    bool enabled = true;
    for (const QString &line : config.split('\n')) {
        if (line.trimmed() == "#Enabled" || line.trimmed() == "#Disabled")
            enabled = line.trimmed() == "#Enabled";
    }
    QString domain = DEFAULT_DOMAIN, start = "192.168.42.50", end = "192.168.42.254", mask = DEFAULT_MASK;
    for (const auto &[key, value] : parse_lines(QString(config).remove(COMMENT))) {
        const QStringList parts = QString(value).remove(BLANK).split(',');
        if (key == "dhcp-range") {
            // Tags and an interface may precede the addresses. A range for IPv6 has none of this form.
            const int first = parts.indexOf(ADDRESS);
            if (first < 0)
                continue;
            start = parts[first];
            end = parts.value(first + 1);                         // or a mode such as "static", which has no pool
            if (ADDRESS.match(parts.value(first + 2)).hasMatch()) // else it is the lease time
                mask = parts[first + 2];
        } else if (key == "domain") {
            domain = parts[0]; // may be followed by the addresses that it is for
        } else if (const int netmask = parts.indexOf("option:netmask"); key == "dhcp-option" && netmask >= 0) {
            mask = parts.value(netmask + 1);
        }
    }
    check_dns_dhcp_->setChecked(enabled);
    if (!domain.isEmpty())
        domain_->setText(domain);
    const IpEdit::Address addresses[] = {parse_address(start), parse_address(end), parse_address(mask)};
    pool_start_->set_address(addresses[0]);
    pool_end_->set_address(addresses[1]);
    pool_mask_->set_address(addresses[2]);
}

void OXATabSettingsAP::show_interfaces(const nlohmann::ordered_json &interfaces, const QString &configured) {
    struct Interface {
        QString name, ip, mask;
    };
    const auto address = [](const nlohmann::ordered_json &text, const QString &fallback) {
        return to_text(parse_address(text.is_null() ? fallback : QString::fromStdString(text)));
    };
    std::vector<Interface> found; // complete before the list changes, since parsing may throw
    for (const auto &[name, addresses] : interfaces.items())
        found.push_back({QString::fromStdString(name), address(addresses.at("ip"), DEFAULT_IP),
                         address(addresses.at("mask"), DEFAULT_MASK)});

    const QSignalBlocker blocker(combo_interface_);
    combo_interface_->clear();
    for (const auto &[name, ip, mask] : found) {
        const int index = combo_interface_->count();
        combo_interface_->addItem(name);
        combo_interface_->setItemData(index, ip, AP_INTERFACE_IP_USER_ROLE);
        combo_interface_->setItemData(index, mask, AP_INTERFACE_MASK_USER_ROLE);
    }
    if (found.empty()) {
        button_save_->setEnabled(false);
        return label_status_->setText("Inactive - No wireless interface available");
    }
    combo_interface_->setCurrentIndex(std::max(0, combo_interface_->findText(configured)));
    show_interface_address();
}

void OXATabSettingsAP::show_interface_address() {
    ip_->set_address(to_address(combo_interface_->currentData(AP_INTERFACE_IP_USER_ROLE).toString()));
    mask_->set_address(to_address(combo_interface_->currentData(AP_INTERFACE_MASK_USER_ROLE).toString()));
}

QString OXATabSettingsAP::find_problem() const {
    static const QRegularExpression DOMAIN_NAME("^[A-Za-z0-9.-]+$");
    const QString ssid = ssid_->text(), wpa_key = wpa_key_->text(), domain = domain_->text();
    if (!is_ascii(ssid))
        return "SSID must not contain non-ASCII characters";
    if (!is_ascii(wpa_key))
        return "WPA key not contain non-ASCII characters";
    if (wpa_key.size() < 8 || wpa_key.size() > 63)
        return "Error saving access point settings:\n\nWPA key has to have a length between (inclusive) 8 and 63 "
               "characters.";
    if (!is_ascii(domain))
        return "DNS domain not contain non-ASCII characters";
    if (combo_interface_->currentText().isEmpty())
        return "Interface empty.";
    if (ssid.isEmpty())
        return "SSID empty.";
    if (domain.isEmpty())
        return "DNS Domain empty.";
    if (ssid.size() > 32)
        return "The SSID must not be longer than 32 characters.";
    // A line break would add lines to the board's configuration files.
    if (has_control_characters(ssid) || has_control_characters(wpa_key))
        return "The SSID and the WPA key must not contain control characters.";
    if (!DOMAIN_NAME.match(domain).hasMatch())
        return "The DNS domain may only contain letters, digits, \"-\" and \".\".";
    return {};
}

void OXATabSettingsAP::save() {
    if (const QString problem = find_problem(); !problem.isEmpty())
        return show_error(TITLE, problem);
    if (is_understood_)
        return apply();
    ask(
        this, TITLE,
        "Some of the board's access point settings could not be read. Saving replaces them with the values shown here. "
        "Continue?",
        [this] {
            if (!is_working())
                apply();
        },
        QMessageBox::Yes | QMessageBox::No);
}

void OXATabSettingsAP::apply() {
    const nlohmann::ordered_json settings{{"interface", combo_interface_->currentText().toStdString()},
                                          {"interface_ip", text_of(ip_)},
                                          {"interface_mask", text_of(mask_)},
                                          {"ssid", ssid_->text().toStdString()},
                                          {"ssid_hidden", check_hidden_->isChecked()},
                                          {"wpa_key", wpa_key_->text().toStdString()},
                                          {"channel", channel_->value()},
                                          {"enabled_dns_dhcp", check_dns_dhcp_->isChecked()},
                                          {"domain", domain_->text().toStdString()},
                                          {"dhcp_start", text_of(pool_start_)},
                                          {"dhcp_end", text_of(pool_end_)},
                                          {"dhcp_mask", text_of(pool_mask_)}};
    begin_work(button_save_, "Saving...");
    change_network(
        TITLE,
        [scripts = board.scripts, settings, has_drivers = image_is_at_least(1, 10)] {
            const auto apply = [&](const nlohmann::ordered_json &values) {
                scripts.run("settings_ap_apply", {QString::fromStdString(values.dump())});
            };
            if (!has_drivers)
                return apply(settings);
            nlohmann::ordered_json with_driver = settings;
            with_driver["hostapd_driver"] = "driver=nl80211";
            apply(with_driver);
            // Some USB adapters only work with another driver.
            if (!Status::parse(scripts.run_json("settings_ap_status")).is_active()) {
                with_driver["hostapd_driver"] = "driver=rtl871xdrv";
                apply(with_driver);
            }
        },
        [this] {
            end_work();
            if (focused_)
                refresh();
            show_information(TITLE, "Access point settings saved.");
        },
        [this](const Failure &failure) {
            end_work();
            show_failure(board.session, TITLE, "Error saving access point settings:\n\n" + failure.text());
        });
}

} // namespace oxa
