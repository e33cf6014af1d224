#include <gmock/gmock.h>

#include <QProgressDialog>
#include <QTemporaryDir>

#include "tests/plugin_system/master_tab.h"

using testing::ElementsAreArray;
using testing::IsEmpty;

namespace {

class WifiPage : public MasterTab {
protected:
    void open_wifi(const std::array<uint8_t, 3> &firmware = {2, 4, 10}) {
        plug_with(QuorbMaster::EXTENSION_TYPE_WIFI, firmware);
        master->set("get_wifi_configuration", configuration);
        master->set("get_wifi_encryption", encryption);
        open();
    }

    void close() {
        get_main_window()->remove_device_tab("abc");
        bench.simulator.unplug("abc");
    }

    QStringList items(const QString &combo) const {
        QStringList items;
        for (int i = 0; i < find<QComboBox>(combo).count(); ++i)
            items += find<QComboBox>(combo).itemText(i);
        return items;
    }

    QString change_key(const QString &key) {
        find<QCheckBox>("check_change_key").setChecked(true);
        find<QLineEdit>("edit_key").setText(key);
        return save();
    }

    QString write_file(const QByteArray &content) {
        QFile file(folder.filePath("certificate"));
        EXPECT_TRUE(file.open(QFile::WriteOnly));
        file.write(content);
        return file.fileName();
    }

    json configuration = {{"ssid", "Workshop"},       {"connection", 1},
                          {"ip", {5, 0, 0, 10}},      {"subnet_mask", {0, 0, 0, 255}},
                          {"gateway", {1, 0, 0, 10}}, {"port", 4223}};
    json encryption = {{"encryption", 0},
                       {"key", "-"},
                       {"key_index", 2},
                       {"eap_options", 6},
                       {"ca_certificate_length", 0},
                       {"client_certificate_length", 0},
                       {"private_key_length", 0}};
    QTemporaryDir folder;
};

} // namespace

TEST_F(WifiPage, SavesWhatItShows) {
    for (const uint8_t minor : {0, 2}) {
        SCOPED_TRACE(int(minor));
        open_wifi({2, minor, 0});
        EXPECT_EQ(find<QSpinBox>("spin_ip_0").value(), 10) << "the last byte is shown first";
        EXPECT_EQ(save(), SAVED);
        std::vector<Call> expected = {
            {"set_wifi_power_mode", 0}, {"set_wifi_encryption", encryption}, {"set_wifi_configuration", configuration}};
        if (minor == 2) {
            expected.push_back({"set_wifi_hostname", ""});
            expected.push_back({"set_wifi_authentication_secret", ""});
        }
        expected.push_back({"set_wifi_regulatory_domain", 0});
        EXPECT_THAT(take_written(), ElementsAreArray(expected));
        EXPECT_EQ(find<QLineEdit>("edit_hostname").isEnabled(), minor == 2);
        EXPECT_EQ(find<QCheckBox>("check_use_authentication").isEnabled(), minor == 2);
        close();
    }
}

TEST_F(WifiPage, ReportsWhetherAllIsStored) {
    open_wifi();
    select("combo_power_mode", "Low Power");
    EXPECT_TRUE(save().endsWith("it will automatically switch back to Full Speed on reset."));
    EXPECT_EQ(save(), SAVED) << "it is low already";
    master->answer("get_wifi_regulatory_domain", [] { return 2; });
    EXPECT_EQ(save(), "Could not save configuration.");
    master->misbehave({.error_code = 3}, "get_wifi_configuration");
    EXPECT_EQ(save(), "Could not save configuration.");
}

TEST_F(WifiPage, OffersWhatTheModeCanDo) {
    open_wifi();
    const QStringList rows = {"spin_ip_0",     "check_change_key",    "spin_key_index",  "combo_eap_outer_auth",
                              "edit_username", "edit_ca_certificate", "edit_private_key"};
    struct Case {
        QString mode, encryption;
        QStringList visible;
    };
    const QStringList enterprise = rows.mid(3);
    const Case cases[] = {
        {"Client: Static IP", "WPA/WPA2", {rows[0], rows[1]}}, {"Client: DHCP (Client)", "WPA Enterprise", enterprise},
        {"Client: Static IP", "WEP", rows.mid(0, 3)},          {"Ad Hoc: DHCP (Client)", "No Encryption", {}},
        {"Access Point: Static IP", "WEP", rows.mid(0, 3)},
    };
    for (const Case &c : cases) {
        SCOPED_TRACE((c.mode + ", " + c.encryption).toStdString());
        select("combo_mode_and_address", c.mode);
        select("combo_encryption", c.encryption);
        EXPECT_EQ(find<QComboBox>("combo_encryption").currentText(), c.encryption);
        QStringList visible;
        for (const QString &row : rows) {
            if (find<QWidget>(row).isVisible())
                visible += row;
        }
        EXPECT_EQ(visible, c.visible);
    }
    EXPECT_EQ(items("combo_encryption"), QStringList({"WEP", "No Encryption"}));

    select("combo_mode_and_address", "Client: Static IP");
    select("combo_encryption", "WPA/WPA2");
    select("combo_mode_and_address", "Ad Hoc: Static IP");
    EXPECT_EQ(find<QComboBox>("combo_encryption").currentText(), "WEP") << "the first one that it can do";
}

TEST_F(WifiPage, AnUnknownEncryptionIsNotSaved) {
    configuration["connection"] = 2;
    encryption["encryption"] = 1; // not available for access points
    open_wifi();
    EXPECT_EQ(find<QComboBox>("combo_encryption").currentIndex(), -1);
    EXPECT_EQ(save(), "Could not save configuration.");
    EXPECT_THAT(take_written(), IsEmpty());
}

TEST_F(WifiPage, ChecksTextsBeforeItWrites) {
    open_wifi();
    const std::array<QString, 3> keys[] = {
        {"WPA/WPA2", "1234567", "WPA/WPA2 key has to be at least 8 chars long"},
        {"WPA/WPA2", "12345678\"", "Key cannot contain quotation mark"},
        {"WPA/WPA2", "Schlüssel", "Key cannot contain non-ASCII characters"},
        {"WEP", "", "WEP key cannot be empty"},
        {"WEP", "123456789g", "WEP key has to be in hexadecimal notation"},
        {"WEP", "123456789", "WEP key has to be either 10 or 26 hexadecimal digits long"},
    };
    for (const auto &[encryption, key, message] : keys) {
        select("combo_encryption", encryption);
        EXPECT_EQ(change_key(key), message);
    }
    find<QCheckBox>("check_change_key").click();
    const std::array<QString, 3> texts[] = {{"edit_ssid", "a\"b", "SSID cannot contain quotation mark"},
                                            {"edit_ssid", "Küche", "SSID cannot contain non-ASCII characters"},
                                            {"edit_ssid", "", "SSID cannot be empty"},
                                            {"edit_hostname", "Küche", "Hostname cannot contain non-ASCII characters"}};
    for (const auto &[edit, text, message] : texts) {
        find<QLineEdit>(edit).setText(text);
        EXPECT_EQ(save(), message);
    }
    find<QCheckBox>("check_use_authentication").click();
    EXPECT_EQ(save(), "Secret cannot be empty while authentication is used");
    EXPECT_THAT(take_written(), IsEmpty());
}

TEST_F(WifiPage, SendsALongKeyOnItsOwn) {
    const QString key(63, 'k');
    for (const uint8_t patch : {1, 2}) {
        open_wifi({2, 0, patch});
        EXPECT_EQ(change_key(key), SAVED);
        const auto written = take_written();
        EXPECT_EQ(written[1].second["key"], patch == 2 ? "-" : std::string(50, 'k'));
        EXPECT_EQ(written[3],
                  patch == 2 ? Call("set_long_wifi_key", key.toStdString()) : Call("set_wifi_regulatory_domain", 0));
        select("combo_encryption", "WEP");
        EXPECT_EQ(change_key("0123456789"), SAVED);
        EXPECT_EQ(take_written()[1].second["key"], "0123456789");
        close();
    }
}

TEST_F(WifiPage, SavesCredentialsAndCertificates) {
    open_wifi();
    select("combo_encryption", "WPA Enterprise");
    find<QLineEdit>("edit_username").setText("anna");
    find<QLineEdit>("edit_password").setText("geheim\u00fc");
    QByteArray certificate;
    for (int i = 0; i < 100; ++i)
        certificate.append(char(i + 1));
    find<QLineEdit>("edit_client_certificate").setText(write_file(certificate));
    EXPECT_EQ(save(), SAVED);
    EXPECT_FALSE(bench.tabs.findChild<QProgressDialog *>()) << "it closes before the user hears of the end";

    std::map<int, json> slots_written;
    for (const auto &[function, values] : take_written()) {
        if (function == "set_wifi_encryption") {
            EXPECT_EQ(values["client_certificate_length"], 100);
        }
        if (function == "set_wifi_certificate")
            slots_written[values["index"]] = values;
    }
    const auto text = [&](int slot) {
        std::string text;
        for (const int character : slots_written[slot]["data"])
            text += char(character);
        return text.substr(0, slots_written[slot]["data_length"]);
    };
    EXPECT_EQ(text(65535), "anna");
    EXPECT_EQ(text(65534), "geheim\xfc");
    EXPECT_EQ(text(10'000) + text(10'001) + text(10'002) + text(10'003), certificate.toStdString());
    EXPECT_EQ(slots_written.size(), 6);
    EXPECT_EQ(slots_written[10'003]["data"][4], 0) << "padded";

    master->answer("get_wifi_certificate",
                   [](int index) { return json{{"data", std::vector<int>(32, index % 256)}, {"data_length", 32}}; });
    EXPECT_EQ(save(), "Could not save configuration.");
}

TEST_F(WifiPage, LeavesOutOnlyCertificatesThatAreTooBig) {
    open_wifi();
    auto &path = find<QLineEdit>("edit_private_key");
    path.setText(folder.filePath("missing"));
    EXPECT_EQ(save(), "Could not read " + path.text());
    EXPECT_THAT(take_written(), IsEmpty());

    path.setText(write_file(QByteArray(6145, 'x')));
    EXPECT_EQ(save(), SAVED);
    EXPECT_EQ(take_message(), "Certificate too big (max size: 6kB).") << "not hidden behind the other";
    EXPECT_EQ(take_written()[1].second["private_key_length"], 0);
}

TEST_F(WifiPage, ATabMayEndDuringAnUpload) {
    open_wifi();
    find<QLineEdit>("edit_private_key").setText(write_file(QByteArray(6144, 'x')));
    save_button().click();
    ASSERT_TRUE(bench.wait_for([&] { return bench.tabs.findChild<QProgressDialog *>(); }));
    get_main_window()->remove_device_tab("abc");
    ASSERT_TRUE(bench.wait_for([&] { return !bench.tabs.findChild<QProgressDialog *>(); }));
    bench.finish_calls();
    EXPECT_LT(master->requests("set_wifi_certificate").size(), 190) << "it goes on without the page";
}

TEST_F(WifiPage, ShowsTheStatusAfterEachRefresh) {
    open_wifi();
    json status = {{"mac_address", {12, 3, 161, 51, 246, 0}},
                   {"bssid", {7, 90, 212, 46, 37, 196}},
                   {"channel", 6},
                   {"rssi", -58},
                   {"ip", {43, 178, 168, 192}},
                   {"state", 255},
                   {"rx_count", 1},
                   {"tx_count", 2}};
    master->set("get_wifi_status", status);
    QDialog &dialog = open_status();
    const auto text = [&](const QString &name) { return find_in<QLabel>(dialog, "label_" + name).text(); };
    EXPECT_EQ(text("state"), "No Startup");
    EXPECT_EQ(text("signal_strength"), "-58dB");
    EXPECT_EQ(text("ip"), "192.168.178.43");
    EXPECT_EQ(text("mac_address"), "00:f6:33:a1:03:0c");

    status["state"] = 1;
    master->set("get_wifi_status", status);
    auto &timer = *dialog.findChild<QTimer *>();
    EXPECT_EQ(timer.interval(), 50'000);
    timer.setInterval(20);
    ASSERT_TRUE(bench.wait_for([&] { return text("state") == "Associated"; }));
    EXPECT_GE(master->requests("refresh_wifi_status").size(), 1);
    auto *pages = tab->findChild<QTabWidget *>();
    pages->setCurrentIndex(pages->addTab(new QWidget, "another extension"));
    dialog.close();
    EXPECT_FALSE(timer.isActive());
    EXPECT_EQ(tab->window()->focusWidget(), tab) << "not the button, which is invisible now";
}
