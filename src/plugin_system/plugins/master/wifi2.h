#pragma once

#include "plugin_system/plugins/master/extension_page.h"
#include "plugin_system/plugins/master/wifi2_settings.h"

class QCheckBox;
class QComboBox;
class QGroupBox;
class SecretRow;

namespace master {

class AccessPointGroup;
class ClientGroup;
class MeshGroup;
class PortEdit;

// Settings of the WIFI extension 2.0, which is a client, an access point, both, or a node of a mesh.
class Wifi2 final : public ExtensionPage {
public:
    Wifi2(PluginBase &tab, const QuorbMaster &master, const Version &extension_firmware);

    QPushButton *update_button() const { return update_; }

private:
    void add_general_group(const Version &extension_firmware);
    void show_mode();
    void offer_phy_modes();
    void show_settings(const Wifi2Settings &settings);
    std::function<SaveResult()> prepare_save() override;

    const Wifi2Features features_;
    bool is_mesh_ = false; // at present; another mode needs a reset of the Master
    QPushButton *show_status_;
    QGroupBox *general_;
    QComboBox *mode_;
    QPushButton *update_;
    PortEdit *port_, *websocket_port_, *website_port_;
    QCheckBox *disable_web_interface_;
    QComboBox *phy_mode_;
    QCheckBox *use_authentication_;
    SecretRow *secret_;
    ClientGroup *client_;
    AccessPointGroup *access_point_;
    MeshGroup *mesh_;
};

} // namespace master
