#include "oxa/board/process.h"
#include "oxa/settings/mobile_presets.h"
#include "tests/oxa/settings_fixture.h"

#include <QComboBox>
#include <QJsonArray>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace {

const std::string MARKER = "/etc/qn_mobile_internet_enabled", DIALER = "/usr/umtskeeper/sakis3g",
                  KEYFILE = "/etc/NetworkManager/system-connections/_qn_quorbv_gsm";
const QString KEEPER = "/usr/local/scripts/_qn_mobile_internet_nm.py";

struct MobileInternet : Settings {
    void open_page(const std::string &image) {
        board.write_file("/etc/qn_image_version", image + " (full)");
        page = open_settings("tab_mobile_internet", "mobileinternet");
        wait_until_idle();
    }
    void wait_until_idle() {
        EXPECT_TRUE(soon([&] { return page->findChild<QWidget *>("frame_mi_configuration")->isEnabled(); }));
    }
    void click(const QString &button) { page->findChild<QPushButton *>(button)->click(); }
    QString connect_board() {
        click("pbutton_mi_connect");
        wait_until_idle();
        const QString message = bench.take_message();
        wait_until_idle(); // the page then reads the settings back
        return message;
    }

    QLineEdit *edit(const QString &name) { return page->findChild<QLineEdit *>("ledit_mi_" + name); }
    void fill_in(const std::vector<std::pair<QString, QString>> &texts) {
        for (const auto &[name, text] : texts)
            edit(name)->setText(text);
    }
    QStringList texts() {
        QStringList texts{page->findChild<QComboBox *>("cbox_mi_modem")->currentText()};
        for (const char *name : {"dial", "apn", "username", "password", "sim_card_pin"})
            texts += edit(name)->text();
        return texts;
    }
    QString status(const QString &name) { return page->findChild<QLabel *>("label_mi_status_" + name)->text(); }
    bool wait_for_status(const QString &name, const QString &text) {
        return soon([&] { return status(name) == text; });
    }

    bool is_private(const std::string &path) {
        using std::filesystem::perms;
        return std::filesystem::status(board.folder() / path.substr(1)).permissions() ==
               (perms::owner_read | perms::owner_write);
    }

    QWidget *page = nullptr;
};

} // namespace

TEST_F(MobileInternet, ConnectsAndReadsTheSettingsBack) {
    board.write_file(MARKER, ""); // as the services create it, readable for all
    open_page("1.14");
    const QString modem = "Simulated LTE Stick (IMEI: 867377020123456)";
    EXPECT_EQ(texts(), (QStringList{modem, "", "", "", "", ""}));
    fill_in({{"apn", "internet"}, {"username", "a b"}, {"password", "50%;=#x"}, {"sim_card_pin", "0815"}});
    EXPECT_EQ(connect_board(), "Configuration saved and applied successfully.");
    EXPECT_EQ(texts(), (QStringList{modem, "*99#", "internet", "a b", "50%;=#x", "0815"}));
    EXPECT_EQ(edit("password")->echoMode(), QLineEdit::Password);
    EXPECT_TRUE(is_private(MARKER));
    EXPECT_NE(board.read_file("/var/log/calls").find("systemctl start qn_mobile_internet_nm.timer"), std::string::npos);

    EXPECT_TRUE(wait_for_status("ip", "10.64.3.17"));
    EXPECT_EQ(status("status"), "Modem registered and connected to Bench Mobile");
    EXPECT_EQ(status("subnet_mask"), "255.255.255.252");
}

TEST_F(MobileInternet, ReconnectsTheModemUnlessThePinMayBeWrong) {
    open_page("1.14");
    fill_in({{"apn", "internet"}, {"sim_card_pin", "0815"}});
    EXPECT_EQ(connect_board(), "Configuration saved and applied successfully.");
    const std::string modems = board.read_file("/var/lib/modems.json");
    const auto keep = [&](const std::string &from, const std::string &to) {
        std::string changed = modems;
        board.write_file("/var/lib/modems.json", changed.replace(changed.find(from), from.size(), to));
        board.write_file("/run/active-connections", ""); // the connection was dropped
        board.write_file("/var/log/calls", "");
        const oxa::Session session(QuorbOXA("oxa", bench.ipcon));
        const oxa::File nowhere = oxa::File::open(session, "/dev/null");
        const auto state =
            oxa::Process::start(session, {.executable = KEEPER}, oxa::ROOT, {nowhere, nowhere, nowhere}).wait_or_kill();
        EXPECT_EQ(state.exit_code, 0);
        return board.read_file("/var/log/calls");
    };
    const std::string up = "nmcli connection reload\nnmcli connection up _qn_quorbv_gsm\n";
    EXPECT_EQ(keep("\"state\": 8", "\"state\": 2, \"pin_tries\": 2"), "") << "a wrong PIN isn't tried again";
    EXPECT_EQ(keep("\"state\": 8", "\"state\": 2, \"pin_tries\": 3"), up);
    EXPECT_EQ(keep("ttyUSB1", "ttyUSB3"), up);
    EXPECT_NE(board.read_file(KEYFILE).find("ttyUSB3"), std::string::npos);
}

TEST_F(MobileInternet, ChangesNothingIfTheModemIsGone) {
    open_page("1.14");
    fill_in({{"apn", "internet"}});
    EXPECT_EQ(connect_board(), "Configuration saved and applied successfully.");
    board.write_file("/var/lib/modems.json", "[]");
    fill_in({{"apn", "other"}});
    EXPECT_EQ(connect_board(), "Error occurred while connecting. Selected device unavailable. Try unplugging and "
                               "re-plugging the modem.");
    EXPECT_NE(board.read_file(MARKER).find("apn = internet\n"), std::string::npos);
}

TEST_F(MobileInternet, OldImagesUseADialer) {
    board.write_file("/sys/bus/usb/devices/1-1/idVendor", "1209\n");
    board.write_file("/sys/bus/usb/devices/1-1/idProduct", "a001\n");
    board.write_file("/sys/bus/usb/devices/1-1/1-1:1.0/ttyUSB0/port_number", "0\n");
    const std::string dialer = board.read_file(DIALER);
    open_page("1.9");
    fill_in({{"apn", "internet"}, {"password", "secret"}, {"sim_card_pin", "0815"}});
    const std::pair<int, QString> failures[] = {
        {12, "Wrong SIM card PIN."},
        {98, "Could not register to a network. Most probably signal is not strong enough."}};
    for (const auto &[exit_code, message] : failures) {
        board.write_file(DIALER, "#!/bin/sh\necho $* >&2\nexit " + std::to_string(exit_code) + "\n", 0755);
        EXPECT_EQ(connect_board(), "Error occurred while connecting. " + message);
    }
    EXPECT_FALSE(std::filesystem::exists(board.folder() / "etc/systemd/system/qn_mobile_internet.service"));
    EXPECT_EQ(edit("password")->text(), "secret");

    board.write_file(DIALER, dialer, 0755);
    fill_in({{"password", "it's"}});
    EXPECT_EQ(connect_board(), "Error occurred while connecting.:\n\nScript error 1: Invalid parameters");
    fill_in({{"username", "John Doe "}, {"password", "a=secret DIAL=1"}});
    EXPECT_EQ(connect_board(), "Configuration saved and applied successfully.");
    EXPECT_EQ(texts(),
              (QStringList{"Simulated LTE Stick", "*99#", "internet", "John Doe ", "a=secret DIAL=1", "0815"}));
    EXPECT_TRUE(is_private("/usr/umtskeeper/umtskeeper.conf"));
    EXPECT_TRUE(wait_for_status("status", "Connecting..."));
    board.write_file("/tmp/sakis3g.3gnet", "");
    EXPECT_TRUE(wait_for_status("status", "Connected to Bench Mobile"));
    EXPECT_EQ(status("signal_quality"), "75%");
}

TEST_F(MobileInternet, RefusesInvalidSettings) {
    open_page("1.14");
    const struct {
        QString apn, username, password, pin, message;
    } CASES[] = {{"", "", "", "", "APN empty."},
                 {"\u00fc", "", "", "", "APN contains non ASCII characters."},
                 {"x", "\u00fc", "", "", "Username contains non ASCII characters."},
                 {"x", "", "\u00fc", "1", "Password contains non ASCII characters."},
                 {"x", "", "", "12", "SIM card PIN not 4 digits."},
                 {"x", "a\tb", "", "", "Username must not contain control characters."},
                 {"x", "John ", "", "", "Username must not begin or end with a space."},
                 {"x y", "", "", "", "APN may only contain letters, digits, \"-\", \".\" and \"_\"."},
                 {QString(65, 'x'), "", "", "", "APN must not be longer than 64 characters."}};
    for (const auto &[apn, username, password, pin, message] : CASES) {
        fill_in({{"apn", apn}, {"username", username}, {"password", password}, {"sim_card_pin", pin}});
        EXPECT_EQ(connect_board(), message);
    }
    board.write_file("/var/lib/modems.json", "[]");
    click("pbutton_mi_refresh");
    wait_until_idle();
    EXPECT_EQ(texts()[0], "No modem available...");
    EXPECT_FALSE(page->findChild<QWidget *>("pbutton_mi_connect")->isEnabled());
}

TEST_F(MobileInternet, DoesNotShowAnInvalidAnswer) {
    board.set_run("settings_mobile_internet.py", {"GET_STATUS"}, {.output = "{}"});
    board.set_run("settings_mobile_internet.py", {"REFRESH"}, {.output = "{\"password\":\"secret"});
    open_page("1.14");
    EXPECT_EQ(bench.take_message(), "Error occurred while decoding refresh data.:\n\nunterminated string");
}

TEST_F(MobileInternet, RequiresANewerImage) {
    board.write_file("/etc/qn_image_version", "1.6 (full)");
    page = open_settings("tab_mobile_internet", "mobileinternet");
    EXPECT_TRUE(page->findChild<QLabel *>("label_mi_unsupported")->isVisible());
    EXPECT_FALSE(page->findChild<QWidget *>("sarea_mi")->isVisible());
}

TEST_F(MobileInternet, PresetsFillTheForm) {
    open_page("1.14");
    fill_in({{"apn", "old"}, {"username", "old"}, {"password", "old"}});
    click("pbutton_mi_provider_presets");
    auto *dialog = page->findChild<QDialog *>();
    const auto find = [&](const QString &name) { return dialog->findChild<QComboBox *>("cbox_mi_presets_" + name); };
    EXPECT_EQ(find("country")->currentText(), "Afghanistan");
    find("country")->setCurrentText("Andorra");
    EXPECT_EQ(find("provider")->currentText(), "Andorra Telecom (Mobiland)");
    EXPECT_EQ(find("plan")->count(), 2);
    find("plan")->setCurrentText("Mobiland Click!");
    dialog->findChild<QPushButton *>("pbutton_mi_presets_select")->click();
    EXPECT_EQ(texts().mid(1), (QStringList{"*99#", "internetclic", "none", "none", ""}));
}

TEST(MobilePresets, OnlyAccessPointsForTheInternet) {
    const auto providers = QJsonDocument::fromJson(R"({"country": [
        {"@code": "cg", "name": "Congo"},
        {"@code": "xx", "provider": [
            {"name": ["b", {"@xml:lang": "fr", "#text": "c"}], "gsm": {"apn": [
                {"@value": "no usage"},
                {"@value": "mms", "usage": {"@type": "mms"}},
                {"@value": "one", "usage": {"@type": "internet"}, "username": null, "dial": "*98#"},
                {"@value": "two", "usage": {"@type": "internet"}, "name": ["Flat", {"#text": "Plat"}]}]}},
            {"name": "Z", "gsm": {"apn": {"@value": "three", "usage": {"@type": "internet"}}}},
            {"name": "MMS", "gsm": {"apn": {"@value": "mms", "usage": {"@type": "mms"}}}},
            {"name": "CDMA", "cdma": null}]}]})")
                               .object();
    oxa::OXATabSettingsMobileInternetProviderPresetDialog dialog(nullptr, {providers, {{"cg", "Congo"}, {"xx", "X"}}});
    const auto items = [&](const QString &name) {
        QStringList items;
        const auto *box = dialog.findChild<QComboBox *>("cbox_mi_presets_" + name);
        for (int i = 0; i < box->count(); ++i)
            items += box->itemText(i);
        return items;
    };
    const auto preview = [&] {
        QStringList texts;
        for (const char *name : {"apn", "username", "password", "dial"})
            texts += dialog.findChild<QLabel *>(QString("label_mi_preview_") + name)->text();
        return texts;
    };
    EXPECT_EQ(items("country"), QStringList{"X"});
    EXPECT_EQ(items("provider"), (QStringList{"Z", "b"}));
    EXPECT_EQ(preview(), (QStringList{"three", "none", "none", "-"}));
    dialog.findChild<QComboBox *>("cbox_mi_presets_provider")->setCurrentText("b");
    EXPECT_EQ(items("plan"), (QStringList{"Default", "Flat"}));
    EXPECT_EQ(preview(), (QStringList{"one", "-", "none", "*98#"}));

    oxa::OXATabSettingsMobileInternetProviderPresetDialog empty(nullptr, {});
    EXPECT_FALSE(empty.findChild<QWidget *>("pbutton_mi_presets_select")->isEnabled());
    EXPECT_TRUE(empty.findChild<QWidget *>("pbutton_mi_presets_close")->isEnabled());
}
