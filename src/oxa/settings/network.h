#pragma once

#include <stop_token>

#include "oxa/settings/address_rows.h"
#include "oxa/settings/network_list.h"
#include "oxa/settings/network_status.h"
#include "oxa/settings/settings_page.h"

class QPushButton;
class SecretRow;

namespace oxa {

// How the board reaches the network, by cable and without.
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
    // What the board tells of itself, in this order, up to a step that fails.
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

    // Fills the form with what is stored for the chosen interface.
    void slot_cbox_net_intf_current_idx_changed();
    // The same for the selected wireless network, if a wireless interface is chosen. Also has the form show as much as
    // there are networks for.
    void slot_tree_net_wireless_ap_selection_changed();
    void update_connect_button_state();

    // Looks for wireless networks, however long that takes.
    void slot_pbutton_net_wireless_scan_clicked();

    // Connects the chosen interface as the form says.
    void slot_network_connect_clicked();
    bool check_get_ap_item(); // whether there is all that connecting to the selected network needs
    // Asks for a network that doesn't tell its name, and connects to it.
    void slot_wireless_connect_hidden_clicked();
    void save_and_apply(const std::function<NetworkBackend::Job()> &make_job, bool is_silent);

    // Asks for the board's new name.
    void slot_change_hostname_clicked();
    void change_hostname(const QString &name);

    const Interface *current_interface() const;

    const std::unique_ptr<NetworkBackend> backend_;
    const bool is_access_point_; // which leaves no network to configure
    std::vector<Interface> interfaces_;
    bool focused_ = false;
    std::stop_source refresh_;

    NetworkStatus *const status_;
    QComboBox *choice_;
    QWidget *wireless_; // the list and its button
    NetworkList *list_;
    SecretRow *key_;
    AddressRows *address_;
    QPushButton *button_scan_, *button_refresh_, *button_connect_, *button_hostname_, *button_hidden_;
};

} // namespace oxa
