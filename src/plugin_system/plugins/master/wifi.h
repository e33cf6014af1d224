#pragma once

#include <stop_token>

#include "plugin_system/plugins/master/extension_page.h"
#include "plugin_system/plugins/master/wifi_settings.h"

class FileEdit;
class IpEdit;
class QCheckBox;
class QComboBox;
class QLineEdit;
class QProgressBar;
class QProgressDialog;
class QSpinBox;
class SecretRow;

namespace master {

class NewSecretEdit;
class PortEdit;

// Settings of the first WIFI extension.
class Wifi final : public ExtensionPage {
public:
    Wifi(PluginBase &tab, const QuorbMaster &master);
    ~Wifi() override;

private:
    void add_form();
    void add_encryption();
    void show_settings(const WifiSettings &settings);
    void show_addresses();
    void offer_encryptions(int preferred);
    void show_encryption();

    std::function<SaveResult()> prepare_save() override;
    std::string take_key(int encryption, WifiSecrets &secrets) const;
    void show_upload(const QString &text, double done);

    const Version firmware_; // of the Master
    std::stop_source end_;   // cancels a running upload when the page is destroyed
    QPointer<QProgressDialog> upload_;
    QProgressBar *upload_bar_;
    QPushButton *show_status_;
    QComboBox *regulatory_domain_;
    QLineEdit *ssid_;
    PortEdit *port_;
    QLineEdit *hostname_;
    QCheckBox *use_authentication_;
    SecretRow *secret_;
    QComboBox *connection_;
    IpEdit *ip_, *subnet_mask_, *gateway_;
    QComboBox *encryption_;
    NewSecretEdit *key_;
    QSpinBox *key_index_;
    QComboBox *outer_authentication_, *inner_authentication_;
    QLineEdit *username_;
    SecretRow *password_;
    std::array<FileEdit *, 3> certificates_;
    QComboBox *power_mode_;
};

} // namespace master
