#include "tests/oxa/settings_fixture.h"

#include <QCheckBox>
#include <QComboBox>
#include <QInputDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QTreeWidget>

#include "oxa/board/script_runner.h"
#include "oxa/settings/network_backend.h"

namespace {

// The scripts really run, but without their pauses, because the services are stand-ins.
struct Network : Settings {
    Network() {
        board.write_file("/usr/lib/python3/dist-packages/no_waits.pth",
                         "import time; time.sleep = lambda seconds: None\n");
    }

    void open_page(const std::string &image, const QString &services = {}) {
        board.write_file("/etc/qn_image_version", image + " (full)");
        page = open_settings("tab_network", services);
        wait_until_idle();
    }

    void wait_until_idle() {
        EXPECT_TRUE(soon([&] { return !find<QWidget>("widget_working_please_wait")->isVisible() || has_message(); }));
    }
    bool has_message() const { return bench.tabs.findChild<QMessageBox *>() != nullptr; }

    void choose(const QString &interface) { find<QComboBox>("cbox_net_intf")->setCurrentText(interface); }
    void choose_network(const QString &name) {
        auto *list = find<QTreeWidget>("tree_net_wireless_ap");
        list->setCurrentItem(list->findItems(name, Qt::MatchExactly).value(0));
    }
    QStringList networks() const {
        QStringList rows;
        const auto *list = find<QTreeWidget>("tree_net_wireless_ap");
        for (int i = 0; i < list->topLevelItemCount(); ++i) {
            QStringList cells;
            for (int column = 0; column < 4; ++column)
                cells << list->topLevelItem(i)->text(column);
            rows << cells.join('|');
        }
        return rows;
    }

    void set_address(const QString &row, const QString &address) {
        for (int i = 0; i < 4; ++i)
            find<QSpinBox>(QString("sbox_net_%1%2").arg(row).arg(i + 1))->setValue(address.section('.', i, i).toInt());
    }
    void set_static() {
        find<QComboBox>("cbox_net_conftype")->setCurrentText("Static");
        set_address("ip", "192.168.1.20");
        set_address("mask", "255.255.255.0");
        set_address("gw", "192.168.1.1");
        set_address("dns", "9.8.7.6");
    }
    QString address() const {
        QStringList parts{find<QComboBox>("cbox_net_conftype")->currentText()};
        for (const char *row : {"ip", "mask", "gw", "dns"})
            parts << QString::number(find<QSpinBox>(QString("sbox_net_%1%2").arg(row).arg(4))->value());
        return parts.join(' ');
    }

    // Clicks "Connect" and waits until the page shows the settings as stored on the board. Returns the message.
    QString connect_board() {
        find<QPushButton>("pbutton_net_connect")->click();
        wait_until_idle();
        const QString message = bench.take_message();
        wait_until_idle();
        return message;
    }

    QWidget *page = nullptr;
};

const QString SAVED = "Configuration saved.";
const QString NOT_CONNECTED =
    "Error saving configuration:\n\nScript error 1: The board could not connect to the network";

} // namespace

TEST(NetworkMasks, CountOnes) {
    EXPECT_EQ(oxa::cidr_to_netmask(24), "255.255.255.0");
    EXPECT_EQ(oxa::cidr_to_netmask(0), "0.0.0.0");
    EXPECT_EQ(oxa::cidr_to_netmask(32), "255.255.255.255");
    EXPECT_EQ(oxa::netmask_to_cidr("255.255.255.0"), 24);
    EXPECT_EQ(oxa::netmask_to_cidr("255.255.0.255"), 24);
}

TEST_F(Network, OldImagesKeepUnknownSettings) {
    board.write_file("/etc/wicd/wireless-settings.conf",
                     "[00:11:22:33:44:55]\nautomatic = True\nkey = 100%\n[4C:5E:0C:7A:10:01]\nafterscript = x %s\n");
    open_page("1.9");
    EXPECT_EQ(networks(), QStringList({"Workshop|6|WPA2|82%", "Greenhouse|1|WPA1|64%",
                                       "Caf\u00e9 \"Zur Post\"|11|Open|47%", "Old Radio|3|Unsupported|21%"}));
    EXPECT_EQ(find<QLabel>("label_net_gen_cstat_intf")->text(), "eth0 : Wired");

    choose("wlan0 : Wireless");
    EXPECT_EQ(connect_board(), "Please provide WPA key.");
    find<QLineEdit>("ledit_net_wireless_key")->setText("50%off;#=");
    set_static();
    ASSERT_EQ(connect_board(), SAVED);

    EXPECT_EQ(board.read_file("/etc/wicd/wireless-settings.conf"),
              "[00:11:22:33:44:55]\nautomatic = False\nkey = 100%\n\n"
              "[4C:5E:0C:7A:10:01]\nafterscript = x %s\nautomatic = True\nessid = Workshop\n"
              "bssid = 4C:5E:0C:7A:10:01\nuse_static_dns = True\nbroadcast = None\nsearch_domain = None\n"
              "dns_domain = None\ndns2 = None\ndns3 = None\nip = 192.168.1.20\nnetmask = 255.255.255.0\n"
              "gateway = 192.168.1.1\ndns1 = 9.8.7.6\nencryption = True\nenctype = wpa\nkey = 50%off;#=\n"
              "encryption_method = WPA2\n\n");
    EXPECT_NE(board.read_file("/etc/wicd/wired-settings.conf").find("default = False"), std::string::npos);
    EXPECT_NE(board.read_file("/etc/wicd/manager-settings.conf").find("wpa_driver = wext"), std::string::npos);
    EXPECT_FALSE(std::filesystem::exists(board.folder() / "etc/wicd/wireless-settings.conf.new"));

    choose("wlan0 : Wireless");
    choose_network("Workshop");
    EXPECT_EQ(find<QLineEdit>("ledit_net_wireless_key")->text(), "50%off;#=");
    EXPECT_EQ(address(), "Static 20 0 1 6");
}

TEST_F(Network, OldImagesShareOneProfileForAllWiredInterfaces) {
    open_page("1.9");
    choose("eth0 : Wired");
    EXPECT_EQ(address(), "DHCP 0 0 0 0");
    set_static();
    ASSERT_EQ(connect_board(), SAVED);
    EXPECT_EQ(address(), "Static 20 0 1 6");
    set_address("gw", "0.0.0.0");
    set_address("dns", "0.0.0.0");
    ASSERT_EQ(connect_board(), SAVED);
    EXPECT_EQ(address(), "Static 20 0 0 0");
    EXPECT_NE(board.read_file("/etc/wicd/wired-settings.conf").find("gateway = None\ndns1 = None\n"),
              std::string::npos);
    find<QComboBox>("cbox_net_conftype")->setCurrentText("DHCP");
    ASSERT_EQ(connect_board(), SAVED);
    EXPECT_EQ(address(), "DHCP 0 0 0 0");
    EXPECT_EQ(board.read_file("/etc/wicd/wired-settings.conf"),
              "[wired-default]\ndefault = True\nip = None\nuse_static_dns = True\nbroadcast = None\n"
              "search_domain = None\ndns_domain = None\ndns2 = None\ndns3 = None\nnetmask = None\ngateway = None\n"
              "dns1 = None\n\n");
    const std::string calls = board.read_file("/var/log/calls");
    EXPECT_NE(calls.find("ifconfig eth0 down\nwicd-cli --wired -x\nservice wicd restart\nwicd-cli --wired -c -n0\n"),
              std::string::npos)
        << calls;
}

TEST_F(Network, OldImagesIgnoreAnIncompleteSave) {
    open_page("1.9");
    choose("eth0 : Wired");
    const std::string before = board.read_file("/etc/wicd/manager-settings.conf");
    board.fail("open_file",
               {.error_code = QuorbOXA::ERROR_CODE_NO_FREE_SPACE, .about = "/etc/wicd/wired-settings.conf.new"});
    set_static();
    EXPECT_EQ(connect_board(), "Error saving configuration.");
    EXPECT_EQ(board.read_file("/etc/wicd/manager-settings.conf"), before);
}

TEST_F(Network, CannotConnectBeforeTheSettingsAreRead) {
    std::filesystem::remove(board.folder() / "etc/wicd/wired-settings.conf");
    open_page("1.9");
    EXPECT_TRUE(bench.take_message().startsWith("Error opening wired settings file:\n\n"));
    EXPECT_FALSE(find<QPushButton>("pbutton_net_connect")->isEnabled());
}

TEST_F(Network, LeavingThePageEndsARefresh) {
    open_page("1.14");
    auto *pages = find<QWidget>("tab_settings")->findChild<QTabWidget *>("tab_widget");
    board.set_run("settings_network_get_interfaces.py", {.exit_code = 1, .delay = std::chrono::milliseconds(300)});
    find<QPushButton>("pbutton_net_conf_refresh")->click();
    pages->setCurrentIndex(pages->count() - 1);
    EXPECT_EQ(find<QPushButton>("pbutton_net_conf_refresh")->text(), "Refresh");
    board.set_run("settings_network_get_interfaces.py", {.output = R"({"wireless":null,"wired":["eth7"]})"});
    pages->setCurrentWidget(page);
    wait_until_idle();
    EXPECT_FALSE(has_message());
    EXPECT_EQ(find<QComboBox>("cbox_net_intf")->currentText(), "eth7 : Wired");
}

TEST_F(Network, AScanRestoresTheInterfaceInUse) {
    open_page("1.9");
    choose("wlan0 : Wireless");
    const std::string before = board.read_file("/etc/wicd/manager-settings.conf");
    find<QPushButton>("pbutton_net_wireless_scan")->click();
    EXPECT_EQ(networks(), QStringList("Scanning...|||"));
    wait_until_idle();
    EXPECT_EQ(networks().size(), 4);
    EXPECT_EQ(board.read_file("/etc/wicd/manager-settings.conf").size(), before.size());
}

TEST_F(Network, NewImagesKeepOneWiredAndOneWirelessConnection) {
    open_page("1.14");
    EXPECT_EQ(networks().value(0), "Workshop|2437|WPA2|82%");
    choose("wlan0 : Wireless");
    find<QLineEdit>("ledit_net_wireless_key")->setText("50%off;#=");
    set_static();
    ASSERT_EQ(connect_board(), SAVED);
    EXPECT_EQ(find<QLabel>("label_net_gen_cstat_status")->text(), "Connected to Workshop");
    EXPECT_EQ(find<QComboBox>("cbox_net_intf")->currentText(), "wlan0 : Wireless");
    EXPECT_EQ(find<QLineEdit>("ledit_net_wireless_key")->text(), "50%off;#=");
    EXPECT_EQ(address(), "Static 20 0 1 6");
    const std::string folder = "/etc/NetworkManager/system-connections/";
    const std::string wireless = board.read_file(folder + "_qn_quorbv_wifi");
    EXPECT_NE(wireless.find("uuid="), std::string::npos) << wireless;
    EXPECT_EQ(std::filesystem::status(board.folder() / (folder + "_qn_quorbv_wifi").substr(1)).permissions(),
              std::filesystem::perms(0600));

    choose("eth0 : Wired");
    set_static();
    find<QPushButton>("pbutton_net_connect")->click();
    EXPECT_EQ(find<QLabel>("label_net_gen_cstat_status")->text(), "Connecting");
    wait_until_idle();
    ASSERT_EQ(bench.take_message(), SAVED);
    wait_until_idle();
    EXPECT_EQ(find<QComboBox>("cbox_net_intf")->currentText(), "eth0 : Wired");
    EXPECT_EQ(address(), "Static 20 0 1 6");
    EXPECT_NE(board.read_file(folder + "_qn_quorbv_wifi").find("autoconnect = false"), std::string::npos);
}

TEST_F(Network, NewImagesRestoreTheOldConnectionAfterAFailure) {
    open_page("1.14");
    choose("eth0 : Wired");
    set_static();
    ASSERT_EQ(connect_board(), SAVED);
    const std::string path = "/etc/NetworkManager/system-connections/_qn_quorbv_ethernet";
    const std::string before = board.read_file(path);

    board.write_file("/usr/lib/python3/dist-packages/no_reload.pth",
                     "import dbus; dbus.NetworkManager.AddAndActivateConnection = lambda *arguments: ('', '')\n");
    choose("wlan0 : Wireless");
    find<QLineEdit>("ledit_net_wireless_key")->setText("12345678");
    EXPECT_TRUE(connect_board().startsWith("Error saving configuration:\n\nScript error 1: "));
    EXPECT_EQ(board.read_file(path), before);
    EXPECT_NE(board.read_file("/var/log/calls").find("nmcli connection up _qn_quorbv_ethernet"), std::string::npos);

    // The key is wrong, which NetworkManager reports only a while after it has begun to connect.
    board.write_file("/usr/lib/python3/dist-packages/no_reload.pth",
                     "import dbus; dbus.get_property = lambda path, interface, name, get=dbus.get_property: "
                     "4 if (interface, name) == ('.Connection.Active', 'State') else get(path, interface, name)\n");
    choose("wlan0 : Wireless");
    find<QLineEdit>("ledit_net_wireless_key")->setText("12345679");
    EXPECT_EQ(connect_board(), NOT_CONNECTED);
    EXPECT_EQ(board.read_file(path), before);

    // Without a DHCP server, a cable fails the same way.
    choose("eth0 : Wired");
    find<QComboBox>("cbox_net_conftype")->setCurrentText("DHCP");
    EXPECT_EQ(connect_board(), NOT_CONNECTED);
    EXPECT_EQ(board.read_file(path), before);

    // Hidden networks are connected through nmcli, which refuses the key here.
    std::string nmcli = board.read_file("/usr/bin/nmcli");
    const std::string imports = "import board_network\n";
    nmcli.insert(nmcli.find(imports) + imports.size(), "if 'wifi-sec.psk' in sys.argv:\n    sys.exit(2)\n");
    board.write_file("/usr/bin/nmcli", nmcli, 0755);
    choose("wlan0 : Wireless");
    find<QPushButton>("pbutton_net_wireless_connect_hidden")->click();
    auto *dialog = page->findChild<QDialog *>();
    dialog->findChild<QLineEdit *>("ledit_ssid")->setText("Attic");
    dialog->findChild<QLineEdit *>("ledit_wpa_key")->setText("12345678");
    dialog->findChild<QPushButton *>("pbutton_connect")->click();
    wait_until_idle();
    EXPECT_TRUE(bench.take_message().contains("NetworkManager refused to modify the connection"));
    EXPECT_EQ(board.read_file(path), before);
}

TEST_F(Network, ReportsThatTheWirelessNetworkHasVanished) {
    open_page("1.14");
    choose("wlan0 : Wireless");
    find<QLineEdit>("ledit_net_wireless_key")->setText("12345678");
    board.write_file("/usr/lib/python3/dist-packages/vanished.pth",
                     "import board_network; board_network.AIR.clear()\n");
    EXPECT_EQ(connect_board(), "Error saving configuration:\n\nScript error 1: The wireless network was not found");
}

TEST_F(Network, OldImagesRestoreTheOldSettingsAfterAFailure) {
    open_page("1.9");
    const auto settings = [&] {
        std::string texts;
        for (const std::string name : {"manager", "wireless", "wired"})
            texts += board.read_file("/etc/wicd/" + name + "-settings.conf");
        return texts;
    };
    const std::string before = settings();
    board.write_file("/usr/lib/python3/dist-packages/wrong_key.pth",
                     "import netifaces; netifaces.ifaddresses = lambda name: {}\n");
    choose("wlan0 : Wireless");
    find<QLineEdit>("ledit_net_wireless_key")->setText("12345679");
    EXPECT_EQ(connect_board(), NOT_CONNECTED);
    EXPECT_EQ(settings(), before);
    EXPECT_EQ(QString::fromStdString(board.read_file("/var/log/calls")).count("service wicd restart\n"), 2);
}

TEST_F(Network, AStaticAddressNeedsNoNameServerOrGateway) {
    open_page("1.14");
    choose("wlan0 : Wireless");
    find<QLineEdit>("ledit_net_wireless_key")->setText("12345678");
    set_static();
    set_address("dns", "0.0.0.0");
    ASSERT_EQ(connect_board(), SAVED);
    EXPECT_EQ(address(), "Static 20 0 1 0");
    set_address("gw", "0.0.0.0");
    ASSERT_EQ(connect_board(), SAVED);
    EXPECT_EQ(address(), "Static 20 0 0 0");
}

TEST_F(Network, RefusesInvalidKeys) {
    const QString MISTAKE = "The WPA key must have 8 to 63 characters, or 64 hexadecimal digits.";
    const std::pair<QString, QString> KEYS[] = {{"1234567", MISTAKE},
                                                {QString(64, 'x'), MISTAKE},
                                                {QString(32, QChar(0xfc)), MISTAKE},
                                                {QString(63, 'x'), SAVED},
                                                {QString("09afAF").leftJustified(64, '0'), SAVED}};
    for (const char *image : {"1.9", "1.14"}) {
        open_page(image);
        for (const auto &[key, message] : KEYS) {
            choose("wlan0 : Wireless");
            find<QLineEdit>("ledit_net_wireless_key")->setText(key);
            EXPECT_EQ(connect_board(), message) << image << ' ' << key.toStdString();
        }
        bench.close("oxa");
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
}

// The escaped keys are those that NetworkManager itself writes and reads.
TEST_F(Network, NewImagesStoreSpecialCharactersOfKeys) {
    const std::string path = "/etc/NetworkManager/system-connections/_qn_quorbv_wifi";
    const std::pair<QString, std::string> KEYS[] = {{R"(Winter\table9)", R"(Winter\\table9)"},
                                                    {R"(Qr!7\k2%x\s)", R"(Qr!7\\k2%x\\s)"},
                                                    {R"(=";#\; k')", R"(=";#\\; k')"},
                                                    {"  two each  ", R"(\s\stwo each\s\s)"},
                                                    {"Gr\u00fc\u00dfe aus Ulm", "Gr\u00fc\u00dfe aus Ulm"}};
    open_page("1.14");
    for (const auto &[key, line] : KEYS) {
        choose("wlan0 : Wireless");
        find<QLineEdit>("ledit_net_wireless_key")->setText(key);
        EXPECT_EQ(connect_board(), SAVED);
        EXPECT_NE(board.read_file(path).find("\npsk = " + line + '\n'), std::string::npos) << board.read_file(path);
        EXPECT_EQ(find<QLineEdit>("ledit_net_wireless_key")->text(), key);
    }

    // Files that another program has changed, or that an earlier version wrote without escaping the key.
    const std::pair<std::string, QString> LINES[] = {{R"(psk=\stwo each  )", " two each  "},
                                                     {R"(psk = Winter\table\s9)", R"(Winter\table\s9)"}};
    for (const auto &[line, key] : LINES) {
        board.write_file(path,
                         "[connection]\nuuid=1\nid=x\n[wifi]\nssid=Workshop\n[wifi-security]\n" + line + "\n[ipv4]\n");
        find<QPushButton>("pbutton_net_conf_refresh")->click();
        wait_until_idle();
        choose("wlan0 : Wireless");
        EXPECT_EQ(find<QLineEdit>("ledit_net_wireless_key")->text(), key);
    }
}

TEST_F(Network, OldImagesRefuseKeysThatTheyWouldTruncate) {
    open_page("1.9");
    choose("wlan0 : Wireless");
    for (const char *key : {"summer ;2024", " summer2024", "summer2024 "}) {
        find<QLineEdit>("ledit_net_wireless_key")->setText(key);
        EXPECT_TRUE(
            connect_board().startsWith("Error saving configuration:\n\nOn images before 1.10, the WPA key must not"))
            << key;
    }
    find<QLineEdit>("ledit_net_wireless_key")->setText("summer; 2024 ;");
    EXPECT_EQ(connect_board(), SAVED);
}

TEST_F(Network, AFailedRefreshKeepsTheShownSettings) {
    open_page("1.14");
    choose("eth0 : Wired");
    set_static();
    ASSERT_EQ(connect_board(), SAVED);
    for (const char *path :
         {"/etc/NetworkManager/system-connections/_qn_quorbv_ethernet", "/etc/NetworkManager/NetworkManager.conf"}) {
        board.fail("open_file", {.error_code = QuorbOXA::ERROR_CODE_ACCESS_DENIED, .about = path});
        find<QPushButton>("pbutton_net_conf_refresh")->click();
        wait_until_idle();
        EXPECT_TRUE(bench.take_message().startsWith("Error opening ")) << path;
        EXPECT_EQ(address(), "Static 20 0 1 6");
        choose("wlan0 : Wireless");
        choose("eth0 : Wired");
        EXPECT_EQ(address(), "Static 20 0 1 6");
    }
}

// Network names are chosen by strangers.
TEST_F(Network, ConnectsToNetworksWithUnusualNames) {
    const std::string hosts = board.read_file("/etc/hosts"), air = "/usr/lib/python3/dist-packages/board_network.py";
    std::string before = "Workshop";
    const std::pair<std::string, QString> NAMES[] = {{"../../hosts", "../../hosts"},
                                                     {"B\\udcfcro", "B\ufffdro"},
                                                     {"M\u00fcller", "M\u00fcller"},
                                                     {" Caf;e\\\\; ", R"( Caf;e\; )"},
                                                     {"12;34;", "12;34;"}};
    for (const auto &[name, shown] : NAMES) {
        std::string code = board.read_file(air);
        board.write_file(air, code.replace(code.find('"' + before + '"') + 1, before.size(), name));
        before = name;
        open_page("1.14");
        choose("wlan0 : Wireless");
        choose_network(shown);
        find<QLineEdit>("ledit_net_wireless_key")->setText("12345678");
        set_static();
        EXPECT_EQ(connect_board(), SAVED) << name;
        EXPECT_EQ(find<QLineEdit>("ledit_net_wireless_key")->text(), "12345678") << name;
        EXPECT_EQ(address(), "Static 20 0 1 6") << name;
        bench.close("oxa");
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    EXPECT_EQ(board.read_file("/etc/hosts"), hosts);
}

TEST_F(Network, AFailedScanDoesNotBlockWiredConnections) {
    board.set_run("settings_network_wireless_scan_cache.py", {.exit_code = 1, .errors = "no wicd"});
    open_page("1.9");
    EXPECT_EQ(bench.take_message(), "Error executing wireless scan cache script:\n\nScript error 1: no wicd");
    choose("eth0 : Wired");
    find<QComboBox>("cbox_net_conftype")->setCurrentText("Static");
    EXPECT_EQ(connect_board(), "Please provide IP and subnet mask.");
    set_static();
    find<QPushButton>("pbutton_net_connect")->click();
    EXPECT_EQ(bench.take_message(), SAVED);
    wait_until_idle();
    bench.take_message();
    choose("wlan0 : Wireless");
    find<QPushButton>("pbutton_net_wireless_scan")->click();
    wait_until_idle();
    EXPECT_EQ(networks().size(), 4);
}

TEST_F(Network, ConnectsToAHiddenNetwork) {
    open_page("1.14");
    choose("wlan0 : Wireless");
    find<QPushButton>("pbutton_net_wireless_connect_hidden")->click();
    auto *dialog = page->findChild<QDialog *>();
    ASSERT_TRUE(dialog);
    auto *connect = dialog->findChild<QPushButton *>("pbutton_connect");
    connect->click();
    EXPECT_TRUE(dialog->findChild<QMessageBox *>()) << "behind the dialog, no key would reach it";
    EXPECT_EQ(bench.take_message(), "Please provide access point name.");
    dialog->findChild<QLineEdit *>("ledit_ssid")->setText(QString(17, QChar(0xfc)));
    connect->click();
    EXPECT_EQ(bench.take_message(), "The access point name must not be longer than 32 bytes.");
    dialog->findChild<QLineEdit *>("ledit_ssid")->setText("Caf\u00e9 \"Zur Post\"");
    connect->click();
    EXPECT_EQ(bench.take_message(), "Please provide WPA key.");
    dialog->findChild<QLineEdit *>("ledit_wpa_key")->setText("1234567");
    connect->click();
    EXPECT_EQ(bench.take_message(), "The WPA key must have 8 to 63 characters, or 64 hexadecimal digits.");
    dialog->findChild<QLineEdit *>("ledit_wpa_key")->setText("12345678");
    connect->click();
    wait_until_idle();
    EXPECT_EQ(bench.take_message(), SAVED);
    wait_until_idle();
    EXPECT_EQ(board.read_file("/etc/qn_connected_hidden_wifi_networks"), "Caf\u00e9 \"Zur Post\"\n");
    EXPECT_EQ(networks().size(), 3); // the hidden network isn't offered
}

TEST_F(Network, ChangesTheHostname) {
    board.write_file("/etc/hosts", "127.0.1.1\toxa-quorb oxa-quorb.lan # was oxa-quorb\n10.0.0.1 caf\xE9\n");
    open_page("1.14");
    const auto rename = [&](const QString &name) {
        find<QPushButton>("pbutton_net_conf_change_hostname")->click();
        auto *dialog = page->findChild<QInputDialog *>();
        EXPECT_EQ(dialog->textValue(), "oxa-quorb");
        dialog->setTextValue(name);
        dialog->accept();
        delete dialog;
    };
    const std::pair<const char *, const char *> REFUSED[] = {
        {"caf\u00e9", "Hostname contains non ASCII characters."},
        {"a b", "Hostname contains blank spaces."},
        {"-x", "Hostname may only contain letters, digits and, between them, hyphens."}};
    for (const auto &[name, message] : REFUSED) {
        rename(name);
        EXPECT_EQ(bench.take_message(), message);
    }
    rename("bench-2");
    wait_until_idle();
    EXPECT_TRUE(bench.wait_for([&] { return find<QLabel>("label_net_hostname")->text() == "bench-2"; }));
    EXPECT_EQ(board.read_file("/etc/hosts"), "127.0.1.1\tbench-2 oxa-quorb.lan # was oxa-quorb\n10.0.0.1 caf\xE9\n");
}

TEST_F(Network, WarnsIfTheConnectionIsLostWhileSaving) {
    open_page("1.9");
    choose("eth0 : Wired");
    board.set_run("settings_network_apply.py", {.ends = simulated_oxa::CannedRun::Ends::when_killed});
    find<QPushButton>("pbutton_net_connect")->click();
    EXPECT_TRUE(board.wait_for([&] {
        const auto runs = board.calls("spawn_process");
        return runs.back().arguments["executable_string_id"] == "/usr/local/scripts/settings_network_apply.py";
    }));
    bench.close("oxa"); // as if the board hadn't answered for a while
    EXPECT_EQ(bench.take_message(), "The connection to the OXA Quorb was lost while it applied its new settings. It "
                                    "may have another address now.");
}

TEST_F(Network, IsDisabledWhileTheAccessPointIsOn) {
    open_page("1.9", "ap");
    EXPECT_TRUE(find<QWidget>("label_net_disabled")->isVisible());
    EXPECT_FALSE(find<QWidget>("sarea_net")->isVisible());
}

TEST_F(Network, ReadsTheLinkStateOfWirelessInterfaces) {
    const std::pair<std::string, std::string> CASES[] = {
        {R"(wlan0 IEEE 802.11bgn  ESSID:"My "Net" off/any"  )", R"("status":true,"essid":"My \"Net\" off/any")"},
        {R"(wlan0 IEEE 802.11bgn  ESSID:"My "Net""  Nickname:"<WIFI>")", R"("status":true,"essid":"My \"Net\"")"},
        {"wlan0 IEEE 802.11bgn  ESSID:off/any", R"("status":false)"},
        {"wlan0 unassociated  ESSID:\"\"", R"("status":false)"}};
    for (const auto &[line, link] : CASES) {
        board.write_file(
            "/usr/sbin/iwconfig",
            "#!/bin/sh\ncat <<'END'\n" + line + "\n  Mode:Managed  Access Point: 00:11:22:33:44:55   \nEND\n", 0755);
        const oxa::Session session(QuorbOXA("oxa", bench.ipcon));
        const QString record = oxa::ScriptRunner(session).run("settings_network_get_interfaces");
        EXPECT_TRUE(record.contains(QString::fromStdString(link))) << record.toStdString();
    }
}
