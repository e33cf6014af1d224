#include "tests/oxa/tab_of_board.h"

using simulated_oxa::CannedRun;

namespace {

struct Extension : OxaTab {
    // Opens the tab with an extension at position 1, or with none if config is empty.
    void open_extension(const std::string &config) {
        std::filesystem::remove(board.folder() / "tmp/extension_position_0.conf");
        if (!config.empty())
            board.write_file("/tmp/extension_position_1.conf", config);
        board.set_run("restart_quorbd.sh", {.ends = CannedRun::Ends::when_killed}); // the real one ends the connection
        open("tab_extension");
        status = find<QLabel>("label_status");
        extensions = find<QWidget>("tab_extension")->findChild<QTabWidget *>("tab_widget");
        EXPECT_TRUE(bench.wait_for([&] { return status->text() != "Discovering Extensions..."; }));
    }

    // Returns the written configuration, or an empty text if there is none.
    std::string image() {
        const auto file = board.folder() / "tmp/new_eeprom_extension_1.conf";
        return std::filesystem::exists(file) ? board.read_file("/tmp/new_eeprom_extension_1.conf") : "";
    }

    QLabel *status = nullptr;
    QTabWidget *extensions = nullptr;
};

const std::string MASTER = "type = 2\naddress = 0\nbaudrate = 500000\nparity = e\nstopbits = 1\n";
const QString SAVED = "Saved configuration successfully, restarting quorbd.";

} // namespace

TEST_F(Extension, IsFoundAndSavedAtTheSecondPosition) {
    open_extension(MASTER + "slave_address = 1, 2,42\n");
    ASSERT_EQ(extensions->count(), 1);
    EXPECT_EQ(extensions->tabText(0), "RS485");
    pages->setCurrentIndex(0);
    tab->show_extension(1);
    EXPECT_EQ(pages->currentWidget()->objectName(), "tab_extension");
    EXPECT_EQ(find<QLineEdit>("edit_slave_addresses")->text(), "1, 2, 42");
    EXPECT_TRUE(bench.wait_for([&] { return find<QLabel>("label_crc_errors")->text() == "3"; }));

    auto *save = find<QPushButton>("save_button");
    save->click();
    EXPECT_EQ(save->text(), "Save RS485 Configuration (saving)");
    EXPECT_FALSE(save->isEnabled());
    EXPECT_EQ(bench.take_message(), SAVED);
    EXPECT_EQ(save->text(), "Configuration saved. Quorb Viewer should reconnect now.");
    EXPECT_TRUE(save->isEnabled()); // in case the tab survives the restart

    std::string expected(514, '\0');
    expected[2] = 2;
    expected[102] = 1;
    expected[106] = 2;
    expected[110] = 42;
    expected.replace(402, 6, "\x20\xA1\x07\x00\x65\x01", 6);
    EXPECT_EQ(image(), expected);
    EXPECT_TRUE(board.wait_for([&] { return board.calls("spawn_process").size() > 1; }));
}

TEST_F(Extension, RefusesInvalidSlaveAddresses) {
    open_extension(MASTER);
    auto *slaves = find<QLineEdit>("edit_slave_addresses");
    const QString no_list =
        "Could not save configuration: Slave address list was not a list of integers separated by ','";
    const QString range = "Slave addresses must be between 1 and 255.";
    const QString many = QString("7,").repeated(74);
    for (const auto &[text, message] : std::initializer_list<std::pair<QString, QString>>{
             {"1,x", no_list},
             {"1,,2", no_list},
             {"1,0,2", range},
             {"256", range},
             {"-1", range},
             {many + "7", "There must not be more than 74 slave addresses."}}) {
        slaves->setText(text);
        find<QPushButton>("save_button")->click();
        EXPECT_EQ(bench.take_message(), message) << text.toStdString();
        EXPECT_EQ(image(), "");
    }
    slaves->setText(many.chopped(1));
    find<QPushButton>("save_button")->click();
    EXPECT_EQ(bench.take_message(), SAVED);
    EXPECT_EQ(image().substr(102 + 73 * 4, 8), std::string("\7\0\0\0\0\0\0\0", 8));
}

TEST_F(Extension, ShowsTheSavedSettingsAfterTheRestart) {
    open_extension(MASTER + "slave_address = 1\n");
    board.set_run("restart_quorbd.sh", {.files = {{"/tmp/extension_position_1.conf", MASTER + "slave_address = 1,2\n"},
                                                  {"/tmp/extension_position_0.conf", "type = 3\n"}}});
    const QPointer<QWidget> old_page = extensions->widget(0);
    find<QPushButton>("save_button")->click();
    EXPECT_EQ(bench.take_message(), SAVED);
    EXPECT_TRUE(bench.wait_for([&] { return !old_page; }));
    ASSERT_EQ(extensions->count(), 2);
    EXPECT_EQ(extensions->tabText(0), "WIFI Extension");
    EXPECT_EQ(find<QLineEdit>("edit_slave_addresses")->text(), "1, 2");
    EXPECT_EQ(find<QPushButton>("save_button")->text(), "Save RS485 Configuration");
}

// The daemon's init script ends before the daemon has detected its extensions.
TEST_F(Extension, WaitsUntilTheDaemonHasDescribedIt) {
    open_extension(MASTER + "slave_address = 1\n");
    board.set_run("restart_quorbd.sh", {});
    find<QPushButton>("save_button")->click();
    EXPECT_EQ(bench.take_message(), SAVED);
    EXPECT_TRUE(board.wait_for([&] { return board.calls("spawn_process").size() > 1; }));
    wait_for_scripts();
    board.write_file("/tmp/extension_position_1.conf", MASTER + "slave_address = 1,2\n");
    EXPECT_TRUE(bench.wait_for([&] { return find<QLineEdit>("edit_slave_addresses")->text() == "1, 2"; }));
}

TEST_F(Extension, SavesOnlySupportedSettings) {
    open_extension(MASTER);
    auto *save = find<QPushButton>("save_button");
    auto *speed = find<QSpinBox>("spin_speed_baud");
    const auto *speed_warning = find<QLabel>("label_speed_warning"), *type_warning = find<QLabel>("label_type_warning");
    EXPECT_TRUE(save->isEnabled() && !speed_warning->isVisible() && !type_warning->isVisible());
    speed->setValue(115200);
    EXPECT_TRUE(!save->isEnabled() && speed_warning->isVisible());
    speed->setValue(41666);
    EXPECT_TRUE(save->isEnabled() && !speed_warning->isVisible());
    find<QComboBox>("combo_type")->setCurrentText("Slave");
    EXPECT_TRUE(!save->isEnabled() && type_warning->isVisible());
}

TEST_F(Extension, CanBeSavedAgainAfterAFailure) {
    open_extension(MASTER);
    auto *save = find<QPushButton>("save_button");
    board.fail("open_file",
               {.error_code = QuorbOXA::ERROR_CODE_ACCESS_DENIED, .about = "/tmp/new_eeprom_extension_1.conf.new"});
    save->click();
    EXPECT_EQ(bench.take_message(), "Could not open file on OXA Quorb");
    EXPECT_TRUE(save->isEnabled());
    EXPECT_EQ(save->text(), "Save RS485 Configuration");
    board.set_free_space(100);
    save->click();
    EXPECT_TRUE(bench.take_message().startsWith("Could not write file on OXA Quorb: "));
    EXPECT_TRUE(save->isEnabled());
    EXPECT_EQ(image(), "") << "the daemon would write half of it into the extension";
}

TEST_F(Extension, SavesTheEthernetAddress) {
    open_extension("type = 4\nmac = 40:D8:55:02:A1:3F\n");
    find<QPushButton>("ethernet_save")->click();
    EXPECT_EQ(bench.take_message(), SAVED);
    EXPECT_EQ(image(), std::string("\x80\x00\x40\xD8\x55\x02\xA1\x3F", 8));
}

TEST_F(Extension, MayBeMissingOrOfAnotherKind) {
    const struct {
        std::string config;
        QString title; // of the extension's page; empty if there is none
    } CASES[] = {{"", ""},
                 {"type = 1", "Chibi Extension"},
                 {"type = 3", "WIFI Extension"},
                 {"type = 5", "WIFI Extension 2.0"},
                 {"type = what", "Unknown Extension"},
                 {"type = 2\naddress = x\nslave_address = ,0,x,999\n", "RS485"},
                 {"type = 4\nmac = 1:2:3:4:5:6:7:zz", "Ethernet"}};
    for (const auto &[config, title] : CASES) {
        open_extension(config);
        EXPECT_EQ(extensions->tabText(0), title);
        EXPECT_EQ(status->isVisible(), title.isEmpty());
        EXPECT_EQ(status->text(), "Could not find any Master Extensions on OXA Quorb stack.");
        tab->show_extension(0); // there is none
        bench.close("oxa");
    }
}
