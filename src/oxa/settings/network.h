#pragma once

#include <stop_token>

#include "oxa/settings/address_rows.h"
#include "oxa/settings/network_list.h"
#include "oxa/settings/network_status.h"
#include "oxa/settings/settings_page.h"

class QPushButton;
class SecretRow;

namespace oxa {

// The page for the board's wired and wireless network connections.
class OXATabSettingsNetwork final : public SettingsPage {
    Q_OBJECT

public:
    OXATabSettingsNetwork(const BoardContext &board, const ServiceState &services);

    void tab_on_focus() override;
    void tab_off_focus() override;

private:
    struct Interface {
        QString name;
        bool is_wireless;
    };
    // Data read from the board, in this order. If a step throws, the rest is missing.
    struct Refreshed {
        std::optional<NetworkBackend::Configs> configs;
        nlohmann::json status;
        std::optional<std::vector<Interface>> interfaces;
        std::optional<std::vector<FoundNetwork>> networks;
        QString error;
    };

    QGroupBox *make_configuration_group();
    QGroupBox *make_functions_group();

    static std::vector<Interface> parse_interfaces(const nlohmann::json &record); // throws json::exception
    // Reads everything that the page shows.
    void slot_network_conf_refresh_clicked();
    void update_network_gui(const Refreshed &refreshed);

    // Fills the form with the stored settings of the selected interface.
    void slot_cbox_net_intf_current_idx_changed();
    // Fills it with those of the selected wireless network, if a wireless interface is selected. Hides the rows for key
    // and address if no networks were found.
    void slot_tree_net_wireless_ap_selection_changed();
    void update_connect_button_state();

    // Scans for wireless networks, which may take long.
    void slot_pbutton_net_wireless_scan_clicked();

    // Connects the selected interface with the settings in the form.
    void slot_network_connect_clicked();
    bool check_get_ap_item(); // checks the input for a wireless connection, and shows a message if it is invalid
    void slot_wireless_connect_hidden_clicked();
    void save_and_apply(const std::function<NetworkBackend::Job()> &make_job, bool is_silent);

    void slot_change_hostname_clicked();
    void change_hostname(const QString &name);

    const Interface *current_interface() const;

    const std::unique_ptr<NetworkBackend> backend_;
    const bool is_access_point_; // if true, the page is disabled
    std::vector<Interface> interfaces_;
    bool focused_ = false;
    std::stop_source refresh_;

    NetworkStatus *const status_;
    QComboBox *choice_;
    QWidget *wireless_; // contains list_ and button_scan_
    NetworkList *list_;
    SecretRow *key_;
    AddressRows *address_;
    QPushButton *button_scan_, *button_refresh_, *button_connect_, *button_hostname_, *button_hidden_;
};

} // namespace oxa
