#pragma once

#include <stop_token>

#include "oxa/settings/settings_page.h"

class IpEdit;
class QCheckBox;
class QComboBox;
class QFormLayout;
class QLabel;
class QLineEdit;
class QPushButton;
class QScrollArea;
class QSpinBox;

namespace oxa {

// The board as an access point for others. Whether it is one at all is a matter of its services.
class OXATabSettingsAP final : public SettingsPage {
    Q_OBJECT

public:
    OXATabSettingsAP(const BoardContext &board, const ServiceState &services);

    void tab_on_focus() override;
    void tab_off_focus() override;

private:
    struct Refreshed;

    QFormLayout *make_form();
    void add_buttons(QFormLayout *form);
    void update_ui_state();

    static Refreshed read_board(const Session &session, const ScriptRunner &scripts);
    void refresh();
    void show_board(const Refreshed &refreshed);
    void show_hostapd(const QString &config);
    void show_dnsmasq(const QString &config);
    void show_interfaces(const nlohmann::ordered_json &interfaces, const QString &configured);
    void show_interface_address();

    QString find_mistake() const; // in what the user has entered; empty without one
    void save();
    void apply();

    bool focused_ = false, is_understood_ = true;
    std::stop_source refresh_;

    QScrollArea *const area_;
    QLabel *label_status_;
    QComboBox *combo_interface_;
    IpEdit *ip_, *mask_, *pool_start_, *pool_end_, *pool_mask_;
    QLineEdit *ssid_, *wpa_key_, *domain_;
    QCheckBox *check_hidden_, *check_dns_dhcp_;
    QSpinBox *channel_;
    QPushButton *button_refresh_, *button_leases_, *button_save_;
    std::vector<QWidget *> interface_rows_, lines_; // seen when there is an interface
    std::vector<QWidget *> dhcp_rows_;              // and DNS and DHCP are on
};

} // namespace oxa
