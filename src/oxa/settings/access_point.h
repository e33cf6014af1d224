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

// The page for the board's wireless access point. Its service is switched on and off on the page "Services".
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

    QString find_problem() const; // error message; empty if the input is valid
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
    std::vector<QWidget *> interface_rows_, lines_; // shown if there is a wireless interface
    std::vector<QWidget *> dhcp_rows_;              // shown if DNS and DHCP are enabled, too
};

} // namespace oxa
