#include "plugin_system/plugins/master/wifi.h"

#include <algorithm>
#include <stdexcept>

#include <QFile>
#include <QHBoxLayout>
#include <QProgressBar>
#include <QProgressDialog>
#include <QScopeGuard>

#include "core/latin1.h"
#include "plugin_system/messages.h"
#include "plugin_system/plugins/master/fields.h"
#include "plugin_system/plugins/master/new_secret_edit.h"
#include "plugin_system/plugins/master/port_edit.h"
#include "plugin_system/plugins/master/wifi_status.h"
#include "widgets/address_edit.h"
#include "widgets/controls.h"
#include "widgets/file_edit.h"
#include "widgets/secret_row.h"
#include "widgets/value_control.h"

namespace master {

namespace {

constexpr int INNER_AUTHENTICATION_SHIFT = 2; // above the two bits of the outer one

bool is_static(int connection) {
    return connection == QuorbMaster::WIFI_CONNECTION_STATIC_IP ||
           connection == QuorbMaster::WIFI_CONNECTION_ACCESS_POINT_STATIC_IP ||
           connection == QuorbMaster::WIFI_CONNECTION_AD_HOC_STATIC_IP;
}

void check_network_text(const std::string &text, const std::string &name) {
    if (text.find('"') != std::string::npos)
        throw std::invalid_argument(name + " cannot contain quotation mark");
}

void check_wep_key(const std::string &key) {
    if (key.empty())
        throw std::invalid_argument("WEP key cannot be empty");
    if (key.find_first_not_of("0123456789abcdefABCDEF") != std::string::npos)
        throw std::invalid_argument("WEP key has to be in hexadecimal notation");
    if (key.size() != 10 && key.size() != 26)
        throw std::invalid_argument("WEP key has to be either 10 or 26 hexadecimal digits long");
}

constexpr int MAX_CERTIFICATE_SIZE = 6 * 1024;

// Reads at most one byte more than allowed, so that the caller notices files that are too big.
std::string read_certificate(const QString &path) {
    if (path.isEmpty())
        return {};
    QFile file(path);
    if (!file.open(QFile::ReadOnly))
        throw std::invalid_argument("Could not read " + path.toStdString());
    const QByteArray bytes = file.read(MAX_CERTIFICATE_SIZE + 1);
    if (file.error() != QFile::NoError)
        throw std::invalid_argument("Could not read " + path.toStdString());
    return bytes.toStdString();
}

} // namespace

Wifi::Wifi(PluginBase &tab, const QuorbMaster &master)
    : ExtensionPage(tab, master, "Save WIFI Configuration"),
      firmware_(tab.firmware_version()),
      show_status_(make_dialog_button("Show Status", [&tab, master] { return make_wifi_status(tab, master); })) {
    forbid(show_status_, this, true); // until the extension has answered
    add_form();
    read_settings([master, firmware = firmware_] { return read_wifi_settings(master, firmware); },
                  [this](const WifiSettings &settings) { show_settings(settings); });
}

Wifi::~Wifi() {
    end_.request_stop();
}

void Wifi::add_form() {
    regulatory_domain_ =
        add_row(this, "Regulatory Domain:",
                choice({"FCC: Channel 1-11 (N/S America, Australia, NZ)",
                        "ETSI: Channel 1-13 (Europe, Middle East, Africa)", "TELEC: Channel 1-14 (Japan)"}));
    ssid_ = add_row(this, "SSID:", make_text_edit(32));
    port_ = add_row(this, "Port:", new PortEdit(4223));
    hostname_ = add_row(this, "Hostname:", make_text_edit(15));
    use_authentication_ = add_row(this, "", new QCheckBox("Use Authentication"));
    secret_ = add_row(this, "Secret:", new SecretRow(64));
    secret_->show_with(use_authentication_);
    connection_ = add_row(this, "Mode and Address:",
                          choice({"Client: DHCP (Client)", "Client: Static IP", "Access Point: DHCP (Client)",
                                  "Access Point: Static IP", "Ad Hoc: DHCP (Client)", "Ad Hoc: Static IP"}));
    ip_ = add_row(this, "IP:", new IpEdit(IpEdit::Order::last_byte_left));
    subnet_mask_ = add_row(this, "Subnet Mask:", new IpEdit(IpEdit::Order::last_byte_left));
    gateway_ = add_row(this, "Gateway:", new IpEdit(IpEdit::Order::last_byte_left));
    add_encryption();
    power_mode_ = add_row(this, "Power Mode:", choice({"Full Speed", "Low Power"}));
    auto *buttons = new QHBoxLayout;
    buttons->addWidget(save_button, 1);
    buttons->addWidget(show_status_, 1);
    form_layout(this)->addRow(buttons);

    if (firmware_ < HOSTNAME_FIRMWARE) {
        hostname_->setMaxLength(50);
        hostname_->setText("FW Version >= 2.0.5 required");
        forbid(hostname_, this, true);
        form_layout(this)->labelForField(hostname_)->setEnabled(false);
    }
    if (firmware_ < SECRET_FIRMWARE) {
        use_authentication_->setText("Use Authentication (FW Version >= 2.2.0 required)");
        forbid(use_authentication_, this, true);
    }

    connect(connection_, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] {
        show_addresses();
        offer_encryptions(encryption_->currentData().toInt());
    });
    connect(encryption_, qOverload<int>(&QComboBox::currentIndexChanged), this, &Wifi::show_encryption);
    show_addresses();
    offer_encryptions(QuorbMaster::WIFI_ENCRYPTION_WPA_WPA2);
}

void Wifi::add_encryption() {
    encryption_ = add_row(this, "Encryption:", new QComboBox);
    key_ = add_row(this, "Key:", new NewSecretEdit("Change Key", 63));
    key_index_ = add_row(this, "Key Index:", new QSpinBox);
    key_index_->setRange(1, 4);
    outer_authentication_ = add_row(this, "EAP Outer Auth:", choice({"FAST", "TLS", "TTLS", "PEAP"}));
    inner_authentication_ = add_row(this, "EAP Onner Auth:", choice({"MSCHAP", "GTC"}));
    username_ = add_row(this, "Username:", make_text_edit(32));
    password_ = add_row(this, "Password:", new SecretRow(32));
    certificates_ = {add_row(this, "CA Certificate:", new FileEdit("Open CA Certificate")),
                     add_row(this, "Client Certificate:", new FileEdit("Open Client Certificate")),
                     add_row(this, "Private Key:", new FileEdit("Open Private Key"))};
}

void Wifi::show_settings(const WifiSettings &settings) {
    forbid(show_status_, this, false);
    const QuorbMaster::WifiConfiguration &configuration = settings.configuration;
    ssid_->setText(from_latin1(configuration.ssid));
    connection_->setCurrentIndex(configuration.connection);
    ip_->set_address(configuration.ip);
    subnet_mask_->set_address(configuration.subnet_mask);
    gateway_->set_address(configuration.gateway);
    port_->set_port(configuration.port);

    username_->setText(from_latin1(settings.username));
    password_->set_secret(from_latin1(settings.password));
    power_mode_->setCurrentIndex(settings.power_mode);
    regulatory_domain_->setCurrentIndex(settings.regulatory_domain);

    const QuorbMaster::WifiEncryption &encryption = settings.encryption;
    outer_authentication_->setCurrentIndex(encryption.eap_options & 3);
    inner_authentication_->setCurrentIndex(encryption.eap_options >> INNER_AUTHENTICATION_SHIFT & 1);
    key_index_->setValue(encryption.key_index);
    encryption_->setCurrentIndex(encryption_->findData(int(encryption.encryption)));

    if (firmware_ >= HOSTNAME_FIRMWARE)
        hostname_->setText(from_latin1(settings.hostname));
    secret_->set_secret(from_latin1(settings.secret));
}

void Wifi::show_addresses() {
    for (IpEdit *address : {ip_, subnet_mask_, gateway_})
        show_row(address, is_static(connection_->currentIndex()));
}

// Only a client can use WPA. Selects the preferred encryption if it is available, or else the first.
void Wifi::offer_encryptions(int preferred) {
    const bool is_client = connection_->currentIndex() <= QuorbMaster::WIFI_CONNECTION_STATIC_IP;
    encryption_->clear();
    if (is_client) {
        encryption_->addItem("WPA/WPA2", QuorbMaster::WIFI_ENCRYPTION_WPA_WPA2);
        encryption_->addItem("WPA Enterprise", QuorbMaster::WIFI_ENCRYPTION_WPA_ENTERPRISE);
    }
    encryption_->addItem("WEP", QuorbMaster::WIFI_ENCRYPTION_WEP);
    encryption_->addItem("No Encryption", QuorbMaster::WIFI_ENCRYPTION_NO_ENCRYPTION);
    encryption_->setCurrentIndex(std::max(0, encryption_->findData(preferred)));
}

void Wifi::show_encryption() {
    const auto encryption = encryption_->currentData();
    const bool wpa = encryption == QuorbMaster::WIFI_ENCRYPTION_WPA_WPA2;
    const bool wep = encryption == QuorbMaster::WIFI_ENCRYPTION_WEP;
    const bool enterprise = encryption == QuorbMaster::WIFI_ENCRYPTION_WPA_ENTERPRISE;
    show_row(key_, wpa || wep);
    show_row(key_index_, wep);
    for (QWidget *row :
         std::initializer_list<QWidget *>{outer_authentication_, inner_authentication_, username_, password_,
                                          certificates_[0], certificates_[1], certificates_[2]})
        show_row(row, enterprise);
    if (wpa)
        key_->set_max_length(firmware_ >= LONG_KEY_FIRMWARE ? 63 : 50);
    if (wep)
        key_->set_max_length(26);
}

std::function<SaveResult()> Wifi::prepare_save() {
    WifiSettings settings{};
    WifiSecrets secrets;
    settings.secret = ascii(secret_->secret(), "Secret");
    if (use_authentication_->isChecked() && settings.secret.empty())
        throw std::invalid_argument("Secret cannot be empty while authentication is used");
    settings.hostname = ascii(hostname_->text(), "Hostname");

    QuorbMaster::WifiEncryption &encryption = settings.encryption;
    encryption.encryption = selected_value(encryption_);
    encryption.key = take_key(encryption.encryption, secrets);
    encryption.key_index = std::uint8_t(key_index_->value());
    encryption.eap_options = std::uint8_t(selected_value(outer_authentication_) | selected_value(inner_authentication_)
                                                                                      << INNER_AUTHENTICATION_SHIFT);

    QuorbMaster::WifiConfiguration &configuration = settings.configuration;
    configuration.ssid = ascii(ssid_->text(), "SSID");
    if (configuration.ssid.empty())
        throw std::invalid_argument("SSID cannot be empty");
    check_network_text(configuration.ssid, "SSID");
    configuration.connection = selected_value(connection_);
    configuration.ip = ip_->address();
    configuration.subnet_mask = subnet_mask_->address();
    configuration.gateway = gateway_->address();
    configuration.port = port_->port();
    settings.power_mode = selected_value(power_mode_);
    settings.regulatory_domain = selected_value(regulatory_domain_);
    if (encryption.encryption == QuorbMaster::WIFI_ENCRYPTION_WPA_ENTERPRISE) {
        settings.username = latin1(username_->text());
        settings.password = latin1(password_->secret(), Content::secret);
    }

    std::ranges::transform(certificates_, secrets.certificates.begin(),
                           [](const FileEdit *file) { return read_certificate(file->path()); });
    bool too_big = false; // such certificates are omitted
    for (std::string &certificate : secrets.certificates) {
        if (certificate.size() > MAX_CERTIFICATE_SIZE) {
            too_big = true;
            certificate.clear();
        }
    }
    encryption.ca_certificate_length = std::uint16_t(secrets.certificates[0].size());
    encryption.client_certificate_length = std::uint16_t(secrets.certificates[1].size());
    encryption.private_key_length = std::uint16_t(secrets.certificates[2].size());

    return [master = master, firmware = firmware_, settings, secrets, too_big, this, page = QPointer<QObject>(this),
            end = end_.get_token()] {
        const auto progress = [&](const QString &text, double done) {
            if (end.stop_requested())
                throw std::runtime_error("The page ended during the upload");
            deliver(page, [=, this] { show_upload(text, done); });
        };
        const auto close = qScopeGuard([&] { deliver(page, [this] { delete upload_; }); });
        SaveResult result = save_wifi_settings(master, firmware, settings, secrets, progress);
        if (too_big)
            result.then = [] { show_error("Save", "Certificate too big (max size: 6kB)."); };
        return result;
    };
}

// Checks a new key and adds it to secrets. Returns the key for the encryption settings; "-" means the stored long key.
std::string Wifi::take_key(int encryption, WifiSecrets &secrets) const {
    if (!key_->is_new())
        return "-";
    const std::string key = ascii(key_->text(), "Key");
    check_network_text(key, "Key");
    if (encryption == QuorbMaster::WIFI_ENCRYPTION_WEP)
        check_wep_key(key);
    if (encryption == QuorbMaster::WIFI_ENCRYPTION_WPA_WPA2 && key.size() < 8)
        throw std::invalid_argument("WPA/WPA2 key has to be at least 8 chars long");
    secrets.key = key;
    return encryption != QuorbMaster::WIFI_ENCRYPTION_WEP && firmware_ >= LONG_KEY_FIRMWARE ? "-" : key;
}

void Wifi::show_upload(const QString &text, double done) {
    if (!upload_) {
        upload_ = new QProgressDialog(text, {}, 0, 1000, this);
        upload_->setWindowModality(Qt::WindowModal);
        upload_->setWindowTitle("Configuration");
        upload_->setAutoReset(false);
        upload_bar_ = new QProgressBar;
        upload_->setBar(upload_bar_);
        upload_->show();
    }
    upload_->setLabelText(text);
    upload_bar_->setValue(int(1000 * done)); // the dialog's own setValue would run an event loop
}

} // namespace master
