#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QSpinBox>
#include <QTreeView>

#include "oxa/board/script_runner.h"
#include "tests/oxa/board/board_client.h"
#include "tests/oxa/settings_fixture.h"

namespace {

void add_wireless(simulated_oxa::Board &board, const std::vector<std::string> &interfaces = {"wlan0", "wlan1"}) {
    std::filesystem::remove_all(board.folder() / "sys/class/net");
    board.write_file("/sys/class/net/eth0/type", "1");
    for (const std::string &name : interfaces)
        board.write_file("/sys/class/net/" + name + "/wireless/status", "0");
    board.write_file("/usr/lib/python3/dist-packages/netifaces/__init__.py",
                     "AF_INET = 2\n"
                     "def ifaddresses(name):\n"
                     "    return {2: [{'addr': '10.0.0.7', 'netmask': '255.255.0.0'}]} if name == 'wlan1' else {}\n");
}

struct AccessPoint : Settings {
    void open_page(const std::string &image = "1.14 (full)") {
        board.write_file("/etc/qn_image_version", image);
        page = open_settings("tab_ap", "ap");
        wait_until_idle();
    }
    void wait_until_idle() {
        EXPECT_TRUE(soon([&] { return child<QWidget>("sarea_ap")->isEnabled(); }));
    }
    template <class W> W *child(const char *name) { return page->findChild<W *>(name); }
    void enter(const char *edit, const QString &text) { child<QLineEdit>(edit)->setText(text); }
    QString status() { return child<QLabel>("label_ap_status")->text(); }
    QString address(const QString &name) {
        QStringList parts;
        for (int i = 1; i <= 4; ++i)
            parts += page->findChild<QSpinBox *>(name + QString::number(i))->cleanText();
        return parts.join('.');
    }

    QWidget *page = nullptr;
};

oxa::ScriptResult apply(const oxa::ScriptRunner &scripts, const json &changes = {}) {
    json settings = {{"interface", "wlan0"},
                     {"interface_ip", "192.168.42.1"},
                     {"interface_mask", "255.255.255.0"},
                     {"ssid", "Bench"},
                     {"ssid_hidden", false},
                     {"wpa_key", "a secret"},
                     {"channel", 6},
                     {"enabled_dns_dhcp", true},
                     {"domain", "oxa"},
                     {"dhcp_start", "192.168.42.50"},
                     {"dhcp_end", "192.168.42.99"},
                     {"dhcp_mask", "255.255.255.0"}};
    settings.update(changes.is_null() ? json::object() : changes);
    return scripts.execute("settings_ap_apply", {QString::fromStdString(settings.dump())});
}

} // namespace

TEST_F(AccessPoint, ReadsBackWhatItSaves) {
    add_wireless(board);
    open_page();
    EXPECT_EQ(status(), "Inactive - Select an interface and click save");
    EXPECT_EQ(address("sbox_ap_intf_ip"), "192.168.42.1"); // default for an interface without an address
    EXPECT_EQ(address("sbox_ap_pool_end"), "192.168.42.254");

    child<QComboBox>("cbox_ap_interface")->setCurrentText("wlan1");
    EXPECT_EQ(address("sbox_ap_intf_ip"), "10.0.0.7");
    enter("ledit_ap_ssid", "My {Bench}");
    enter("ledit_ap_wpa_key", " a 'secret' \\");
    enter("ledit_ap_domain", "bench.local");
    child<QCheckBox>("chkbox_ap_ssid_hidden")->setChecked(true);
    child<QSpinBox>("sbox_ap_channel")->setValue(11);
    child<QSpinBox>("sbox_ap_pool_end4")->setValue(99);
    child<QPushButton>("pbutton_ap_save")->click();
    EXPECT_EQ(child<QPushButton>("pbutton_ap_save")->text(), "Saving...");
    wait_until_idle();
    ASSERT_TRUE(soon([&] { return status() == "Active"; })) << status().toStdString();
    EXPECT_EQ(bench.take_message(), "Access point settings saved.");

    bench.close("oxa");
    open_page();
    EXPECT_EQ(status(), "Active");
    EXPECT_EQ(child<QComboBox>("cbox_ap_interface")->currentText(), "wlan1");
    EXPECT_EQ(child<QLineEdit>("ledit_ap_ssid")->text(), "My {Bench}");
    EXPECT_EQ(child<QLineEdit>("ledit_ap_wpa_key")->text(), " a 'secret' \\");
    EXPECT_EQ(child<QLineEdit>("ledit_ap_domain")->text(), "bench.local");
    EXPECT_TRUE(child<QCheckBox>("chkbox_ap_ssid_hidden")->isChecked());
    EXPECT_EQ(child<QSpinBox>("sbox_ap_channel")->value(), 11);
    EXPECT_EQ(address("sbox_ap_pool_end"), "192.168.42.99");
}

TEST_F(AccessPoint, SavingSwitchesTheDriverAfterAHardwareProblem) {
    add_wireless(board);
    board.set_run("settings_ap_status.py", {.output = R"({"ap_first_time": false, "ap_incomplete_config": false,
                                                          "ap_hardware_or_config_problem": true})"});
    open_page();
    EXPECT_EQ(status(), "Inactive - Hardware not supported or wrong configuration");
    enter("ledit_ap_ssid", "Bench");
    enter("ledit_ap_wpa_key", "a secret");
    child<QPushButton>("pbutton_ap_save")->click();
    wait_until_idle();
    EXPECT_EQ(bench.take_message(), "Access point settings saved.");
    EXPECT_NE(board.read_file("/etc/hostapd/hostapd.conf").find("\ndriver=rtl871xdrv\n"), std::string::npos);
}

TEST_F(AccessPoint, RefusesInvalidSettings) {
    add_wireless(board);
    open_page();
    const struct {
        QString ssid, key, domain, message;
    } CASES[] = {
        {"B\u00e4nk", "short", "oxa", "SSID must not contain non-ASCII characters"},
        {"Bench", "\u00e4", "oxa", "WPA key not contain non-ASCII characters"},
        {"Bench", "1234567", "oxa",
         "Error saving access point settings:\n\nWPA key has to have a length between (inclusive) 8 and 63 "
         "characters."},
        {"Bench", QString(64, 'a'), "oxa",
         "Error saving access point settings:\n\nWPA key has to have a length between (inclusive) 8 and 63 "
         "characters."},
        {"Bench", "12345678", "\u00e4", "DNS domain not contain non-ASCII characters"},
        {"", "12345678", "oxa", "SSID empty."},
        {QString(33, 'a'), "12345678", "oxa", "The SSID must not be longer than 32 characters."},
        {"Bench", "12345678", "", "DNS Domain empty."},
        {"Bench\t1", "12345678", "oxa", "The SSID and the WPA key must not contain control characters."},
        {"Bench", "12345678", "a/b", "The DNS domain may only contain letters, digits, \"-\" and \".\"."},
    };
    for (const auto &[ssid, key, domain, message] : CASES) {
        enter("ledit_ap_ssid", ssid);
        enter("ledit_ap_wpa_key", key);
        enter("ledit_ap_domain", domain);
        child<QPushButton>("pbutton_ap_save")->click();
        EXPECT_EQ(bench.take_message(), message);
    }
    EXPECT_EQ(board.read_file("/etc/hostapd/hostapd.conf"), "interface=\n");
}

TEST_F(AccessPoint, ShowsTheValidPartOfForeignFiles) {
    add_wireless(board);
    board.write_file("/etc/hostapd/hostapd.conf",
                     "interface=wlan7\nssid=Bench\nwpa_passphrase=a=secret\nchannel=14\nignore_broadcast_ssid=1\n");
    board.write_file("/etc/dnsmasq.conf", "#Disabled\ndhcp-range=10.0.0.300,10.0.0.9,72h\n");
    open_page();
    EXPECT_EQ(bench.take_message(), "Error parsing dnsmasq.conf file:\n\n\"10.0.0.300\" is not an address");
    EXPECT_EQ(child<QComboBox>("cbox_ap_interface")->currentText(), "wlan0");
    EXPECT_EQ(child<QSpinBox>("sbox_ap_channel")->value(), 13);
    EXPECT_EQ(child<QLineEdit>("ledit_ap_wpa_key")->text(), "a=secret");
    EXPECT_TRUE(child<QCheckBox>("chkbox_ap_ssid_hidden")->isChecked());
    EXPECT_FALSE(child<QLineEdit>("ledit_ap_domain")->isVisible());
    EXPECT_FALSE(child<QWidget>("pbutton_ap_show_dhcp_leases")->isVisible());
    child<QCheckBox>("chkbox_ap_enable_dns_dhcp")->click();
    EXPECT_TRUE(child<QLineEdit>("ledit_ap_domain")->isVisible());
    child<QPushButton>("pbutton_ap_save")->click();
    EXPECT_TRUE(bench.take_message().startsWith("Some of the board's")) << "the pool would be replaced by another";
}

// hostapd and dnsmasq accept all of these.
TEST_F(AccessPoint, ReadsSettingsInAllNotations) {
    add_wireless(board);
    open_page();
    const struct {
        std::string channel, dnsmasq;
        QString shown;      // channel, start, end and mask
        QString error = {}; // for what can't be shown, and is only replaced after a question
    } CASES[] = {
        {"6 # six", "dhcp-range=10.0.7.10,10.0.7.99 # guests", "6 10.0.7.10 10.0.7.99 255.255.255.0"},
        {"6", "dhcp-range=wlan0,10.0.7.10,10.0.7.99,12h\ndhcp-range=::,constructor:wlan0,ra-stateless",
         "6 10.0.7.10 10.0.7.99 255.255.255.0"},
        {"6", "dhcp-range=net:x, set:guests,10.0.7.10,10.0.7.99,255.255.0.0,10.0.255.255,12h",
         "6 10.0.7.10 10.0.7.99 255.255.0.0"},
        {"6", "dhcp-range=interface:wlan0,10.0.7.10,10.0.7.99\ndhcp-option=net:x,option:netmask,255.0.0.0",
         "6 10.0.7.10 10.0.7.99 255.0.0.0"},
        {"acs_survey", "dhcp-range=10.0.7.10,10.0.7.99", "1 10.0.7.10 10.0.7.99 255.255.255.0",
         "Error parsing hostapd.conf file:\n\nThe channel \"acs_survey\" is not a number"},
        {"6", "dhcp-range=10.0.8.0,static,255.255.0.0,12h", "6 10.0.7.10 10.0.7.99 255.255.255.0",
         "Error parsing dnsmasq.conf file:\n\n\"static\" is not an address"},
    };
    for (const auto &[channel, dnsmasq, shown, error] : CASES) {
        SCOPED_TRACE(dnsmasq);
        board.write_file("/etc/hostapd/hostapd.conf",
                         "interface=wlan0\nssid=Bench\nchannel=" + channel +
                             "\nignore_broadcast_ssid=0 # visible\nwpa_passphrase=a secret\n");
        board.write_file("/etc/dnsmasq.conf", dnsmasq + "\ndomain=bench,10.0.7.0/24\n");
        child<QPushButton>("pbutton_ap_refresh")->click();
        wait_until_idle();
        if (!error.isEmpty()) {
            EXPECT_EQ(bench.take_message(), error);
        }
        EXPECT_EQ(child<QSpinBox>("sbox_ap_channel")->cleanText() + ' ' + address("sbox_ap_pool_start") + ' ' +
                      address("sbox_ap_pool_end") + ' ' + address("sbox_ap_pool_mask"),
                  shown);
        EXPECT_FALSE(child<QCheckBox>("chkbox_ap_ssid_hidden")->isChecked());
        child<QPushButton>("pbutton_ap_save")->click();
        EXPECT_TRUE(bench.take_message().startsWith(error.isEmpty() ? "Access point settings saved."
                                                                    : "Some of the board's access point settings"));
        wait_until_idle();
    }
}

// Otherwise, defaults would overwrite the settings that couldn't be read.
TEST_F(AccessPoint, CannotSaveBeforeTheSettingsAreRead) {
    add_wireless(board);
    board.write_file("/etc/dnsmasq.conf", "# caf\xE9\n#Disabled\ndhcp-range=10.0.0.20,10.0.0.99,72h\n");
    open_page();
    EXPECT_EQ(bench.take_message(), "Error decoding dnsmasq.conf file:\n\nThe file is not UTF-8 encoded");
    auto *save = child<QPushButton>("pbutton_ap_save");
    EXPECT_FALSE(save->isEnabled());

    const auto refresh = [&] {
        child<QPushButton>("pbutton_ap_refresh")->click();
        wait_until_idle();
    };
    board.write_file("/etc/dnsmasq.conf", "");
    refresh();
    EXPECT_TRUE(save->isEnabled());
    board.fail("open_file", {.error_code = QuorbOXA::ERROR_CODE_ACCESS_DENIED, .about = "/etc/hostapd/hostapd.conf"});
    refresh();
    EXPECT_TRUE(bench.take_message().startsWith("Error opening hostapd.conf file:"));
    EXPECT_FALSE(save->isEnabled());
    std::filesystem::remove(board.folder() / "etc/hostapd/hostapd.conf");
    refresh();
    EXPECT_TRUE(bench.take_message().startsWith("Error opening hostapd.conf file:"));
    EXPECT_TRUE(save->isEnabled()) << "there is nothing to lose";

    for (const char *interfaces : {R"({"wlan5": {}})", R"({"wlan5": {"ip": "10.0.0", "mask": null}})"}) {
        board.set_run("settings_ap_get_interfaces.py", {.output = interfaces});
        refresh();
        bench.take_message();
        EXPECT_EQ(bench.take_message(), "Error getting access point interfaces:\n\nThe answer has an unknown format");
        EXPECT_EQ(child<QComboBox>("cbox_ap_interface")->currentText(), "wlan0");
    }
}

TEST_F(AccessPoint, IsDisabledWithoutAWirelessInterface) {
    add_wireless(board, {});
    open_page();
    EXPECT_EQ(status(), "Inactive - No wireless interface available");
    EXPECT_FALSE(child<QWidget>("pbutton_ap_save")->isEnabled());
    EXPECT_FALSE(child<QWidget>("ledit_ap_ssid")->isVisible());
}

TEST_F(AccessPoint, RequiresANewerImage) {
    board.write_file("/etc/qn_image_version", "1.3 (full)");
    page = open_settings("tab_ap", "ap");
    EXPECT_TRUE(child<QWidget>("label_ap_unsupported")->isVisible());
    EXPECT_FALSE(child<QWidget>("sarea_ap")->isVisible());
    EXPECT_FALSE(child<QWidget>("label_working_wait")->isVisible());
}

TEST_F(AccessPoint, ListsDhcpLeases) {
    add_wireless(board);
    board.write_file("/var/lib/misc/dnsmasq.leases",
                     "1709298309 dc:a6:32:01:02:03 192.168.42.51 phone 01:dc\nduid 00:01\n1709298309 a b c d e\n");
    open_page();
    child<QPushButton>("pbutton_ap_show_dhcp_leases")->click();
    const QPointer dialog = page->findChild<QDialog *>();
    const auto *view = dialog->findChild<QTreeView *>("tview_ap_leases");
    ASSERT_TRUE(bench.wait_for([&] { return view->model()->rowCount() == 1; }));
    QStringList row;
    for (int i = 0; i < 4; ++i)
        row += view->model()->index(0, i).data().toString();
    EXPECT_EQ(row, QStringList({"phone", "dc:a6:32:01:02:03", "192.168.42.51",
                                QDateTime::fromSecsSinceEpoch(1709298309).toString("yyyy-MM-dd HH:mm:ss")}));

    std::filesystem::remove(board.folder() / "var/lib/misc/dnsmasq.leases");
    dialog->findChild<QPushButton *>("pbutton_ap_leases_refresh")->click();
    EXPECT_TRUE(bench.wait_for([&] { return dialog->findChild<QMessageBox *>() != nullptr; }));
    dialog->close();
}

TEST(AccessPointScripts, WriteFilesForEachImageThatOnlyRootCanRead) {
    BoardClient client;
    const oxa::ScriptRunner scripts(client.session);
    add_wireless(client.board);
    const std::filesystem::path config = client.board.folder() / "etc/hostapd/hostapd.conf";
    const json driver = {{"hostapd_driver", "driver=nl80211"}};
    const struct {
        std::string image;
        json changes;
        std::string calls; // the first commands
        std::string nat;   // suffix of the installed program, if any
    } CASES[] = {
        {"1.14 (full)", driver, "ifconfig wlan0 up\nnmcli radio wifi off\nsystemctl enable dnsmasq\n", ".py"},
        {"1.10 (full)", driver, "ifdown wlan0\nifconfig wlan0 up\n", ".py"},
        {"1.9 (full)", {}, "ifconfig wlan0 up\nsystemctl stop wicd\nsystemctl disable wicd\n", ".sh"},
        {"1.6 (full)",
         {{"enabled_dns_dhcp", false}},
         "ifconfig wlan0 up\nsystemctl stop wicd\nsystemctl disable wicd\nsystemctl disable dnsmasq\nsystemctl stop "
         "dnsmasq\nsystemctl enable hostapd\nsystemctl restart networking\n",
         ""},
    };
    for (const auto &[image, changes, calls, nat] : CASES) {
        SCOPED_TRACE(image);
        client.board.write_file("/etc/qn_image_version", image);
        client.board.write_file("/var/log/calls", "");
        for (const char *suffix : {".py", ".sh"})
            std::filesystem::remove(client.board.folder() /
                                    ("usr/local/scripts/_qn_setup_ap_nat" + std::string(suffix)));
        const oxa::ScriptResult result = apply(scripts, changes);
        EXPECT_EQ(result.exit_code, 0) << result.errors.toStdString();
        EXPECT_EQ(client.board.read_file("/var/log/calls").substr(0, calls.size()), calls);
        EXPECT_EQ(std::filesystem::status(config).permissions(), std::filesystem::perms(0600));
        for (const std::string suffix : {".py", ".sh"})
            EXPECT_EQ(std::filesystem::exists(client.board.folder() / ("usr/local/scripts/_qn_setup_ap_nat" + suffix)),
                      suffix == nat);
        // The access point also works without DNS and DHCP.
        EXPECT_EQ(
            json::parse(scripts.run("settings_ap_status").toStdString()),
            json(
                {{"ap_first_time", false}, {"ap_incomplete_config", false}, {"ap_hardware_or_config_problem", false}}));
    }
}

TEST(AccessPointScripts, RefuseTextsThatWouldAddSettings) {
    BoardClient client;
    const oxa::ScriptRunner scripts(client.session);
    add_wireless(client.board);
    client.board.write_file("/etc/qn_image_version", "1.9 (full)");
    const json CASES[] = {{{"ssid", "a\nb"}},          {{"wpa_key", "12345678\nx=y"}}, {{"domain", "oxa\n"}},
                          {{"domain", "a,b"}},         {{"interface", "wlan7"}},       {{"interface", "../net/wlan0"}},
                          {{"interface_ip", "1.2.3"}}, {{"dhcp_end", "1.2.3.4\n"}},    {{"hostapd_driver", ""}}};
    for (const json &changes : CASES)
        EXPECT_EQ(apply(scripts, changes).exit_code, 1) << changes;
    client.board.write_file("/etc/qn_image_version", "1.10 (full)");
    EXPECT_EQ(apply(scripts).exit_code, 1);
    EXPECT_EQ(apply(scripts, {{"hostapd_driver", "driver=x\ny=z"}}).exit_code, 1);
    EXPECT_EQ(client.board.read_file("/etc/hostapd/hostapd.conf"), "interface=\n");
}

// The installed programs route the clients of the access point to the internet.
TEST(AccessPointScripts, RouteClientsThroughTheUplink) {
    BoardClient client;
    const oxa::ScriptRunner scripts(client.session);
    add_wireless(client.board);
    const auto run_nat = [&](const std::string &interpreter, const std::string &suffix) {
        client.board.write_file("/var/log/calls", "");
        const oxa::File nowhere = oxa::File::create(client.session, "/dev/null", 0666);
        const QString program = QString::fromStdString("/usr/local/scripts/_qn_setup_ap_nat" + suffix);
        const auto process = oxa::Process::start(
            client.session, {QString::fromStdString(interpreter), {program}, {"PATH=/usr/sbin:/usr/bin"}}, oxa::ROOT,
            {oxa::File::open(client.session, "/dev/null"), nowhere, nowhere});
        EXPECT_EQ(process.wait_or_kill().exit_code, 0);
        return client.board.read_file("/var/log/calls");
    };
    const auto rules = [](const std::string &uplink) {
        std::string calls;
        for (const std::string action : {"-D", "-A"})
            calls += "iptables -t nat " + action + " POSTROUTING -o " + uplink + " -j MASQUERADE\n";
        return calls + "iptables -D FORWARD -i wlan0 -j ACCEPT\niptables -A FORWARD -i wlan0 -j ACCEPT\n";
    };

    client.board.write_file("/etc/qn_image_version", "1.9 (full)");
    ASSERT_EQ(apply(scripts).exit_code, 0);
    const std::pair<std::string, std::string> ROUTES[] = {{"default 192.168.1.1 0.0.0.0 UG 0 0 0 eth0", rules("eth0")},
                                                          {"default 192.168.1.1 0.0.0.0 UG 0 0 0 wlan0", ""},
                                                          {"192.168.1.0 * 255.255.255.0 U 0 0 0 eth0", ""}};
    for (const auto &[route, calls] : ROUTES) {
        client.board.write_file("/usr/sbin/route", "#!/bin/sh\necho '" + route + "'\n", 0755);
        EXPECT_EQ(run_nat("/bin/bash", ".sh"), calls) << route;
    }

    client.board.write_file("/etc/qn_image_version", "1.14 (full)");
    ASSERT_EQ(apply(scripts, {{"hostapd_driver", "driver=nl80211"}}).exit_code, 0);
    client.board.write_file("/usr/lib/python3/dist-packages/dbus/__init__.py", R"(
MODEMS = '/org/freedesktop/ModemManager1/Modem/'
PROPERTIES = {
    '/org/freedesktop/NetworkManager': {'ActiveConnections': ['/active/cable', '/active/mobile']},
    '/active/cable': {'Connection': '802-3-ethernet'},
    '/active/mobile': {'Connection': 'gsm'},
    MODEMS + '0': {'EquipmentIdentifier': '111', 'PrimaryPort': 'port0'},
    MODEMS + '3': {'EquipmentIdentifier': '222', 'PrimaryPort': 'port1'},
    '/device/0': {'DeviceType': 8, 'State': 100, 'Interface': 'port0', 'IpInterface': 'wwan0'},
    '/device/1': {'DeviceType': 8, 'State': 100, 'Interface': 'port1', 'IpInterface': 'wwan1'}}


class Interface(object):
    def __init__(self, path, name):
        self.path = path

    def Get(self, interface, name):
        return PROPERTIES[self.path][name]

    def GetSettings(self):
        return {'connection': {'type': self.path}}

    def GetDevices(self):
        return ['/device/0', '/device/1']

    def Introspect(self):
        return '<node><interface name="x"/><node name="0"/><node name="3"/></node>'

    def DeactivateConnection(self, connection):
        with open('/var/log/calls', 'a') as calls:
            calls.write('deactivate ' + connection + '\n')


class SystemBus(object):
    def get_object(self, service, path):
        return path
)");
    const std::pair<std::string, std::string> CONFIGS[] = {
        {"[configuration]\nmodem-imei = 222\n", rules("wwan1")}, {"[configuration]\nmodem-imei = 333\n", ""}, {"", ""}};
    client.board.write_file("/usr/lib/python3/dist-packages/no_waits.pth",
                            "import time; time.sleep = lambda seconds: None\n");
    client.board.write_file("/usr/bin/pidof", "#!/bin/sh\n[ $1 = hostapd ] && echo 821\n", 0755);
    for (const auto &[config, calls] : CONFIGS) {
        client.board.write_file("/etc/qn_mobile_internet_enabled", config);
        EXPECT_EQ(run_nat("/usr/bin/python2", ".py"), "deactivate /active/cable\n" + calls) << config;
    }
    // While hostapd isn't running, or is restarted over and over, only the cable leads to the board.
    for (const char *pidof : {"#!/bin/sh\nexit 1\n", "#!/bin/sh\necho $$\n"}) {
        client.board.write_file("/usr/bin/pidof", pidof, 0755);
        EXPECT_EQ(run_nat("/usr/bin/python2", ".py"), "") << pidof;
    }
}
