#include "plugin_system/plugins/master/wifi2.h"

#include <stdexcept>

#include <QHBoxLayout>
#include <QLabel>
#include <QVBoxLayout>

#include "core/latin1.h"
#include "plugin_system/plugins/master/fields.h"
#include "plugin_system/plugins/master/port_edit.h"
#include "plugin_system/plugins/master/wifi2_groups.h"
#include "plugin_system/plugins/master/wifi_status.h"
#include "widgets/controls.h"
#include "widgets/secret_row.h"
#include "widgets/utilities.h"
#include "widgets/value_control.h"

namespace master {

namespace {

enum Mode { CLIENT, ACCESS_POINT, CLIENT_AND_ACCESS_POINT, MESH };

Mode mode_of(const Wifi2Settings &settings) {
    const bool client = settings.client.enable, access_point = settings.access_point.enable;
    if (settings.mesh.enable)
        return client || access_point ? CLIENT_AND_ACCESS_POINT : MESH;
    if (client != access_point)
        return client ? CLIENT : ACCESS_POINT;
    return CLIENT_AND_ACCESS_POINT;
}

} // namespace

Wifi2::Wifi2(PluginBase &tab, const QuorbMaster &master, const Version &extension_firmware)
    : ExtensionPage(tab, master, "Save WIFI Configuration"),
      features_(tab.firmware_version(), extension_firmware),
      show_status_(
          make_dialog_button("Show Status", [=, &tab, this] { return make_wifi2_status(tab, master, is_mesh_); })),
      client_(new ClientGroup),
      access_point_(new AccessPointGroup),
      mesh_(new MeshGroup) {
    forbid(show_status_, this, true); // until the extension has answered
    add_general_group(extension_firmware);
    auto *buttons = new QHBoxLayout;
    buttons->addWidget(save_button, 1);
    buttons->addWidget(show_status_, 1);
    auto *layout = new QVBoxLayout(this);
    for (QGroupBox *group : std::initializer_list<QGroupBox *>{general_, client_, access_point_, mesh_})
        layout->addWidget(named(group, group->title()));
    layout->addLayout(buttons);
    layout->addStretch();

    connect(mode_, qOverload<int>(&QComboBox::currentIndexChanged), this, &Wifi2::show_mode);
    show_mode();
    read_settings([master, features = features_] { return read_wifi2_settings(master, features); },
                  [this](const Wifi2Settings &settings) { show_settings(settings); });
}

void Wifi2::add_general_group(const Version &extension_firmware) {
    general_ = new QGroupBox("General");
    mode_ = add_row(general_, "Mode:", choice({"Client", "Access Point", "Client and Access Point"}));
    if (features_.mesh)
        mode_->addItem("Mesh", MESH);

    auto *firmware =
        named(new QLabel(get_version_string(extension_firmware, "Waiting for WIFI Extension 2.0 FW Version...")),
              "FW Version:");
    update_ = named(new QPushButton(load_pixmap("update-icon-normal.png"), "Update"));
    update_->hide();
    auto *firmware_row = new QHBoxLayout;
    firmware_row->addWidget(firmware);
    firmware_row->addWidget(update_);
    firmware_row->addStretch();
    form_layout(general_)->addRow("FW Version:", firmware_row);

    port_ = add_row(general_, "Port:", new PortEdit(4223));
    websocket_port_ = add_row(general_, "WebSocket Port:", new PortEdit(4280));
    website_port_ = add_row(general_, "Website Port:", new PortEdit(80));
    website_port_->setRange(2, 65534);
    disable_web_interface_ = add_row(general_, "", new QCheckBox("Disable Web Interface"));
    connect(disable_web_interface_, &QCheckBox::toggled, this,
            [this](bool disabled) { forbid(website_port_, this, disabled); });
    phy_mode_ = add_row(general_, "PHY Mode:", choice({"B", "G", "N"}));
    phy_mode_->setCurrentIndex(QuorbMaster::WIFI2_PHY_MODE_G);
    use_authentication_ = add_row(general_, "", new QCheckBox("Use Authentication"));
    secret_ = add_row(general_, "Secret:", new SecretRow(64));
    secret_->show_with(use_authentication_);
    if (!features_.mesh) {
        auto *hint = new QLabel("Mesh Mode requires Master Quorb FW >= 2.4.2 and WIFI Extension 2.0 FW >= 2.1.0");
        hint->setWordWrap(true);
        form_layout(general_)->addRow(hint);
    }
}

void Wifi2::show_mode() {
    const int mode = mode_->currentIndex();
    client_->setVisible(mode == CLIENT || mode == CLIENT_AND_ACCESS_POINT);
    access_point_->setVisible(mode == ACCESS_POINT || mode == CLIENT_AND_ACCESS_POINT);
    mesh_->setVisible(mode == MESH);
    for (QWidget *row : std::initializer_list<QWidget *>{port_, websocket_port_, website_port_, disable_web_interface_,
                                                         phy_mode_, use_authentication_})
        show_row(row, mode != MESH);
    show_row(secret_, mode != MESH && use_authentication_->isChecked());
    offer_phy_modes();
}

// Access points don't support N.
void Wifi2::offer_phy_modes() {
    const int n = phy_mode_->findData(QuorbMaster::WIFI2_PHY_MODE_N);
    if (mode_->currentIndex() == CLIENT) {
        if (n < 0)
            phy_mode_->addItem("N", QuorbMaster::WIFI2_PHY_MODE_N);
    } else if (n >= 0) {
        if (phy_mode_->currentIndex() == n)
            phy_mode_->setCurrentIndex(QuorbMaster::WIFI2_PHY_MODE_G);
        phy_mode_->removeItem(n);
    }
}

void Wifi2::show_settings(const Wifi2Settings &settings) {
    const QuorbMaster::Wifi2Configuration &general = settings.general;
    const bool has_website = features_.website_switch ? general.website == 1
                                                      : general.website_port >= website_port_->minimum() &&
                                                            general.website_port <= website_port_->maximum();
    secret_->set_secret(from_latin1(settings.secret));
    port_->set_port(general.port);
    websocket_port_->set_port(general.websocket_port);
    website_port_->set_port(has_website ? general.website_port : 80);
    disable_web_interface_->setChecked(!has_website);
    phy_mode_->setCurrentIndex(phy_mode_->findData(int(general.phy_mode)));
    client_->show_settings(settings);
    access_point_->show_settings(settings);
    mesh_->show_settings(settings);
    mode_->setCurrentIndex(mode_of(settings));
    is_mesh_ = mode_of(settings) == MESH;
    forbid(show_status_, this, false);
}

std::function<SaveResult()> Wifi2::prepare_save() {
    Wifi2Settings settings{};
    settings.secret = ascii(secret_->secret(), "Secret");
    client_->take(settings);
    access_point_->take(settings);
    mesh_->take(settings);
    if (use_authentication_->isChecked() && settings.secret.empty())
        throw std::invalid_argument("Secret cannot be empty while authentication is used");

    QuorbMaster::Wifi2Configuration &general = settings.general;
    const bool has_website = !disable_web_interface_->isChecked();
    general.port = port_->port();
    general.websocket_port = websocket_port_->port();
    general.website_port = has_website ? website_port_->port() : 1;
    general.phy_mode = selected_value(phy_mode_);
    general.website = has_website && features_.website_switch;

    const int mode = mode_->currentIndex();
    settings.client.enable = mode == CLIENT || mode == CLIENT_AND_ACCESS_POINT;
    settings.access_point.enable = mode == ACCESS_POINT || mode == CLIENT_AND_ACCESS_POINT;
    settings.mesh.enable = mode == MESH;
    return
        [master = master, features = features_, settings] { return save_wifi2_settings(master, features, settings); };
}

} // namespace master
