#include "oxa/settings/network_status.h"

#include <QFormLayout>
#include <QLabel>

#include "widgets/value_row.h"

namespace oxa {

using nlohmann::json;

static const QString UNKNOWN = "-";

static QString get_text(const json &record, const char *key) {
    const json &value = record.at(key);
    return value.is_string() ? QString::fromStdString(value.get<std::string>()).trimmed() : UNKNOWN;
}

NetworkStatus::NetworkStatus(const BoardContext &board, const QString &script)
    : QGroupBox("Current Network Status"), poll_(board, script, {}, [this](const QString &output) {
          show_record(json::parse(output.toStdString(), nullptr, false));
      }) {
    setObjectName("gbox_net_status");
    auto *form = new QFormLayout(this);
    status_ = add_value(form, "Status:", "label_net_gen_cstat_status");
    interface_ = add_value(form, "Interface:", "label_net_gen_cstat_intf");
    ip_ = add_value(form, "IP:", "label_net_gen_cstat_ip");
    mask_ = add_value(form, "Subnet Mask:", "label_net_gen_cstat_mask");
    gateway_ = add_value(form, "Gateway:", "label_net_gen_cstat_gateway");
    dns_ = add_value(form, "DNS:", "label_net_gen_cstat_dns");
    hostname_ = add_value(form, "Hostname:", "label_net_hostname");
}

QLabel *NetworkStatus::add_value(QFormLayout *form, const QString &label, const QString &name) {
    QLabel *value = add_value_row(form, label, UNKNOWN);
    value->setObjectName(name);
    value->setTextFormat(Qt::PlainText); // the names of networks are untrusted
    value->setTextInteractionFlags(Qt::TextSelectableByMouse);
    return value;
}

void NetworkStatus::show_record(const json &record) {
    try {
        hostname_->setText(get_text(record, "cstat_hostname"));
        if (connecting_)
            return;
        const json &interface = record.at("cstat_intf_active");
        const bool is_active = interface.at("name").is_string();
        const QString kind = interface.at("type") == 1 ? " : Wireless" : " : Wired";
        status_->setText(get_text(record, "cstat_status"));
        interface_->setText(is_active ? get_text(interface, "name") + kind : UNKNOWN);
        ip_->setText(is_active ? get_text(interface, "ip") : UNKNOWN);
        mask_->setText(is_active ? get_text(interface, "mask") : UNKNOWN);
        gateway_->setText(get_text(record, "cstat_gateway"));
        dns_->setText(get_text(record, "cstat_dns"));
    } catch (const json::exception &) { // ignore the rest of an invalid record
    }
}

void NetworkStatus::set_connecting(bool connecting) {
    connecting_ = connecting;
    if (!connecting)
        return;
    status_->setText("Connecting");
    for (QLabel *label : {interface_, ip_, mask_, gateway_, dns_})
        label->setText(UNKNOWN);
}

std::optional<QString> NetworkStatus::hostname() const {
    return hostname_->text() == UNKNOWN ? std::nullopt : std::optional(hostname_->text());
}

} // namespace oxa
