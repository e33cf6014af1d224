#include <gmock/gmock.h>

#include <QGroupBox>

#include "tests/plugin_system/master_tab.h"

using testing::ElementsAreArray;
using testing::IsEmpty;

namespace {

const QString WIFI2_SAVED =
    "Successfully saved WIFI configuration.\nNew configuration will be used after reset of the Master Quorb.";

class Wifi2Page : public MasterTab {
protected:
    // The tab reads the extension's version only after 2 s, so table tests plug in all devices first and wait once.
    SimulatedDevice &plug_next() {
        plug_with(QuorbMaster::EXTENSION_TYPE_WIFI2, {2, 4, 10}, "ab" + std::to_string(++plugged));
        return *master;
    }

    void open_page(SimulatedDevice &device) {
        master = &device;
        open();
        ASSERT_TRUE(bench.wait_for([&] { return tab->findChild<QComboBox *>("combo_mode"); }));
        bench.finish_calls();
        take_written();
    }

    template <class W> W &in(const QString &group, const QString &name) const {
        return find_in<W>(find<QGroupBox>("group_" + group), name);
    }

    json written(const std::string &function) {
        for (const auto &[name, values] : take_written()) {
            if (name == function)
                return values;
        }
        return "nothing";
    }

    int plugged = 0;
};

} // namespace

TEST_F(Wifi2Page, WritesEverySettingThatTheFirmwareHas) {
    struct Case {
        std::array<uint8_t, 3> firmware;
        int website_port, website;
        std::vector<std::string> compared_passwords;
    };
    const Case cases[] = {
        {{2, 0, 9}, 80, 0, {"get_wifi2_client_password", "get_wifi2_ap_password"}},
        {{2, 1, 3}, 80, 1, {"get_wifi2_mesh_router_password"}},
        {{2, 1, 4}, 80, 1, {}},
    };
    std::vector<SimulatedDevice *> masters;
    for (const Case &c : cases) {
        masters.push_back(&plug_next());
        master->set("get_wifi2_firmware_version", c.firmware);
        bench.add(master->uid());
    }
    for (const Case &c : cases) {
        SCOPED_TRACE(int(c.firmware[2]));
        open_page(*masters[size_t(&c - cases)]);
        const bool has_mesh = c.firmware[1] >= 1;
        EXPECT_EQ(find<QComboBox>("combo_mode").count(), has_mesh ? 4 : 3);
        EXPECT_EQ(find<QComboBox>("combo_mode").currentText(), "Client and Access Point");

        std::vector<std::string> groups = {"client_mode", "access_point_mode"};
        if (has_mesh) {
            in<QComboBox>("mesh_mode", "combo_router_encryption").setCurrentText("WPA/WPA2 PSK");
            groups.push_back("mesh_mode");
        }
        for (const std::string &group : groups) {
            auto &box = find<QGroupBox>(QString::fromStdString("group_" + group));
            box.findChild<QCheckBox *>("check_change_password")->setChecked(true);
            const QString edit = group == "mesh_mode" ? "edit_router_password" : "edit_password";
            box.findChild<QLineEdit *>(edit)->setText("new secret");
        }
        const auto stored = [&](const std::string &name) { return Call("set_" + name, master->get("get_" + name)); };
        json general = master->get("get_wifi2_configuration");
        general["website_port"] = c.website_port;
        general["website"] = c.website;
        std::vector<Call> expected = {
            stored("wifi2_authentication_secret"),  {"set_wifi2_configuration", general},
            stored("wifi2_client_configuration"),   stored("wifi2_client_hostname"),
            stored("wifi2_ap_configuration"),       {"set_wifi2_client_password", "new secret"},
            {"set_wifi2_ap_password", "new secret"}};
        if (has_mesh) {
            expected.push_back(stored("wifi2_mesh_configuration"));
            expected.push_back({"set_wifi2_mesh_router_password", "new secret"});
            expected.push_back(stored("wifi2_mesh_router_ssid"));
        }
        EXPECT_EQ(save(), WIFI2_SAVED);
        EXPECT_THAT(take_written(), ElementsAreArray(expected));
        EXPECT_TRUE(master->requests("set_wifi2_configuration").back().response_expected);

        // Passwords that the firmware hides can't be compared.
        for (const std::string name :
             {"get_wifi2_client_password", "get_wifi2_ap_password", "get_wifi2_mesh_router_password"}) {
            master->answer(name, [] { return "another"; });
            const bool compared = std::ranges::count(c.compared_passwords, name) > 0;
            EXPECT_EQ(save(), compared ? "Could not save WIFI configuration: Error Code 4." : WIFI2_SAVED) << name;
            master->answer(name, [] { return "new secret"; });
        }
    }
}

TEST_F(Wifi2Page, ShowsAndSavesTheMode) {
    struct Case {
        bool client, access_point, mesh;
        int phy_mode;
        QString mode, phy;
    };
    const Case cases[] = {
        {false, false, false, 1, "Client and Access Point", "G"},
        {true, false, false, 2, "Client", "N"},
        {false, true, false, 2, "Access Point", "G"},
        {false, false, true, 0, "Mesh", "B"},
        {true, false, true, 1, "Client and Access Point", "G"},
    };
    std::vector<SimulatedDevice *> masters;
    for (const Case &c : cases) {
        masters.push_back(&plug_next());
        master->set("get_wifi2_client_configuration", {{"enable", c.client}});
        master->set("get_wifi2_ap_configuration", {{"enable", c.access_point}, {"encryption", 1}});
        master->set("get_wifi2_mesh_configuration", {{"enable", c.mesh}});
        master->set("get_wifi2_configuration", {{"phy_mode", c.phy_mode}, {"website", 0}, {"website_port", 1}});
        bench.add(master->uid());
    }
    for (const Case &c : cases) {
        SCOPED_TRACE(c.mode.toStdString());
        open_page(*masters[size_t(&c - cases)]);
        EXPECT_EQ(find<QComboBox>("combo_mode").currentText(), c.mode);
        EXPECT_EQ(find<QComboBox>("combo_phy_mode").currentText(), c.phy);
        EXPECT_EQ(find<QGroupBox>("group_client_mode").isVisible(), c.mode.startsWith("Client"));
        EXPECT_EQ(find<QGroupBox>("group_access_point_mode").isVisible(), c.mode.endsWith("Access Point"));
        EXPECT_EQ(find<QGroupBox>("group_mesh_mode").isVisible(), c.mode == "Mesh");
        EXPECT_EQ(find<QSpinBox>("spin_port").isVisible(), c.mode != "Mesh");

        EXPECT_EQ(save(), WIFI2_SAVED);
        std::map<std::string, json> written;
        for (const auto &[function, values] : take_written())
            written[function] = values;
        EXPECT_EQ(written["set_wifi2_client_configuration"]["enable"], c.mode.startsWith("Client"));
        EXPECT_EQ(written["set_wifi2_ap_configuration"]["enable"], c.mode.endsWith("Access Point"));
        EXPECT_EQ(written["set_wifi2_mesh_configuration"]["enable"], c.mode == "Mesh");
        EXPECT_EQ(written["set_wifi2_ap_configuration"]["encryption"], 4) << "WEP is no more";
        EXPECT_EQ(written["set_wifi2_configuration"]["website_port"], 1) << "switched off";
    }
}

TEST_F(Wifi2Page, TakesOptionalAddressesOnlyWhenAsked) {
    open_page(plug_next());
    const auto take = [&] {
        EXPECT_EQ(save(), WIFI2_SAVED);
        return written("set_wifi2_client_configuration");
    };
    in<QComboBox>("client_mode", "combo_ip_configuration").setCurrentText("Static IP");
    in<QSpinBox>("client_mode", "spin_ip_0").setValue(10);
    in<QCheckBox>("client_mode", "check_use_custom_mac_address").click();
    in<QSpinBox>("client_mode", "spin_mac_address_0").setValue(0xAB);
    json client = take();
    EXPECT_EQ(client["ip"], json({10, 0, 0, 0})) << "the first byte is shown first";
    EXPECT_EQ(client["mac_address"][0], 0xAB);
    EXPECT_EQ(client["bssid"], json({0, 0, 0, 0, 0, 0}));

    in<QComboBox>("client_mode", "combo_ip_configuration").setCurrentText("DHCP");
    in<QCheckBox>("client_mode", "check_use_custom_mac_address").click();
    client = take();
    EXPECT_EQ(client["ip"], json({0, 0, 0, 0}));
    EXPECT_EQ(client["mac_address"][0], 0);

    in<QComboBox>("client_mode", "combo_encryption").setCurrentText("Open (No Encryption)");
    EXPECT_EQ(save(), WIFI2_SAVED);
    EXPECT_EQ(written("set_wifi2_client_password"), "") << "otherwise the network would stay closed";
}

TEST_F(Wifi2Page, ReportsWhatWentWrong) {
    open_page(plug_next());
    in<QCheckBox>("access_point_mode", "check_change_password").click();
    in<QLineEdit>("access_point_mode", "edit_password").setText("1234567");
    EXPECT_EQ(save(), "Access point password must contain at least 8 characters");
    in<QCheckBox>("access_point_mode", "check_change_password").click();
    in<QLineEdit>("client_mode", "edit_ssid").setText("Küche");
    EXPECT_EQ(save(), "Client SSID cannot contain non-ASCII characters");
    in<QLineEdit>("client_mode", "edit_ssid").setText("Kueche");
    find<QCheckBox>("check_use_authentication").click();
    EXPECT_EQ(save(), "Secret cannot be empty while authentication is used");
    find<QCheckBox>("check_use_authentication").click();
    EXPECT_THAT(take_written(), IsEmpty());

    const QString failed = "Could not save WIFI configuration";
    master->misbehave({.error_code = 2}, "get_wifi2_client_hostname");
    EXPECT_EQ(save(), failed + ": Function 90 is not supported (-10)");
    master->misbehave({}, "get_wifi2_client_hostname");
    master->answer("get_wifi2_client_hostname", [] { return "somebody-else"; });
    EXPECT_EQ(save(), failed + ": Error Code 4.");
    master->set("save_wifi2_configuration", 7);
    EXPECT_EQ(save(), failed + ". Error Code 3:\n\n Quorblet reported error 7");
    master->misbehave({.error_code = 2}, "save_wifi2_configuration");
    EXPECT_EQ(save(), failed + ": Error Code 2:\n\nFunction 97 is not supported (-10)");
    master->misbehave({.error_code = 1}, "set_wifi2_client_hostname");
    take_written();
    EXPECT_TRUE(save().startsWith(failed + ": Error Code 1:\n\n"));
    EXPECT_EQ(take_written().back().first, "set_wifi2_client_hostname") << "the rest isn't written";
}

TEST_F(Wifi2Page, SavesNothingThatItHasNotRead) {
    plug_next().misbehave({.error_code = 3}, "get_wifi2_authentication_secret");
    open_page(*master);
    EXPECT_FALSE(can_save()) << "the form's empty secret would switch authentication off";
    const auto &port = find<QSpinBox>("spin_port");
    EXPECT_FALSE(port.isEnabled()) << "the answer would replace what is typed";
    EXPECT_TRUE(find<QPushButton>("button_update").isEnabledTo(tab)) << "new firmware may be what is missing";
    master->misbehave({});
    tab->stop_plugin();
    tab->start_plugin();
    bench.finish_calls();
    EXPECT_TRUE(can_save());
    EXPECT_TRUE(port.isEnabled());
}

TEST_F(Wifi2Page, ShowsTheStatusOfTheMode) {
    SimulatedDevice &network = plug_next();
    json status = network.get("get_wifi2_status");
    status.update({{"client_enabled", false}, {"client_status", 9}, {"client_mac_address", {10, 27, 0, 0, 0, 255}}});
    network.set("get_wifi2_status", status);
    bench.add(network.uid());
    SimulatedDevice &mesh = plug_next();
    mesh.set("get_wifi2_client_configuration", {{"enable", false}});
    mesh.set("get_wifi2_ap_configuration", {{"enable", false}});
    mesh.set("get_wifi2_mesh_configuration", {{"enable", true}});
    mesh.set("get_wifi2_mesh_client_status", {{"hostname", "<b>node</b>"}, {"mac_address", {10, 27, 0, 0, 0, 255}}});
    bench.add(mesh.uid());

    open_page(network);
    const QDialog &dialog = open_status();
    const auto &client = find_in<QGroupBox>(dialog, "group_client");
    EXPECT_EQ(find_in<QLabel>(client, "label_status").text(), "Unknown (9)");
    EXPECT_EQ(find_in<QLabel>(client, "label_mac_address").text(), "0a:1b:00:00:00:ff");
    EXPECT_FALSE(find_in<QLabel>(client, "label_status").isEnabled()) << "it is off";
    EXPECT_TRUE(find_in<QLabel>(client, "label_enabled").isEnabled());
    const auto &access_point = find_in<QGroupBox>(dialog, "group_access_point");
    EXPECT_EQ(find_in<QLabel>(access_point, "label_connected_count").text(), "3 Clients");

    open_page(mesh);
    const QDialog &mesh_dialog = open_status();
    const auto &hostname = find_in<QLabel>(mesh_dialog, "label_client_hostname");
    ASSERT_TRUE(bench.wait_for([&] { return hostname.text() == "<b>node</b>"; }));
    EXPECT_EQ(hostname.textFormat(), Qt::PlainText);
    EXPECT_EQ(find_in<QLabel>(mesh_dialog, "label_client_mac_address").text(), "A:1B:0:0:0:FF");
    EXPECT_EQ(find_in<QLabel>(mesh_dialog, "label_status").text(), "Mesh Online");
}
