#include "flashing/windows/updates_window.h"

#include <QLineEdit>
#include <QTemporaryFile>

#include "bindings/kvx_unknown.h"
#include "bindings/quorb_master.h"
#include "bindings/quorblet_temperature.h"
#include "bindings/quorblet_temperature_v2.h"
#include "simulator/firmware_image.h"
#include "simulator/published_updates.h"
#include "tests/flashing/maker_address.h"
#include "tests/main_window/window_fixture.h"

namespace {

constexpr std::array<uint8_t, 3> NEWER{2, 4, 11};
const std::string NOT_FOUND = "HTTP/1.1 404 Not Found\r\n\r\n", BROKEN = "HTTP/1.1 500 Broken\r\n\r\n";
const std::string MODULE_FILE = "/firmwares/quorblets/temperature_v2/quorblet_temperature_v2_firmware_2_4_11";

// The whole program with a download server, and a board with one module of each generation.
class UpdatesWindowTest : public WindowTest {
protected:
    void open_updates() {
        open(ServerAccess());
        connect_to_simulator(int(simulator.devices().size()));
        click("button_updates_flashing");
    }
    // Opens the window for the module at port, with the latest firmware selected.
    void open_module(const QString &port) {
        publish_updates(server, simulator);
        open_updates();
        EXPECT_SOON(rows("tree_updates").filter("2.4.11").size() == 3);
        window->show_quorblet_update("M1", port);
    }

    QString shown(const QString &combo) { return find<QComboBox>(combo)->currentText(); }
    QStringList entries(const QString &combo) {
        QStringList texts;
        for (int i = 0; i < find<QComboBox>(combo)->count(); ++i)
            texts += find<QComboBox>(combo)->itemText(i);
        return texts;
    }
    bool is_enabled(const QString &name) { return find<QWidget>(name)->isEnabled(); }
    void choose(const QString &combo, const QString &text) { find<QComboBox>(combo)->setCurrentText(text); }

    DownloadServer server;
    const MakerAddress address{server};
    SimulatedDevice &master = simulator.plug<QuorbMaster>("M1");
    SimulatedDevice &classic = simulator.plug<QuorbletTemperature>("T1", {.parent = "M1", .position = 'a'});
    SimulatedDevice &module = simulator.plug<QuorbletTemperatureV2>("T2", {.parent = "M1", .position = 'c'});
};

} // namespace

TEST_F(UpdatesWindowTest, FlashesAModuleWhoseTabIsShown) {
    open_module("c");
    window->show_plugin("T2");
    EXPECT_EQ(shown("combo_parent"), "Master Quorb 1.0 [M1] (2.4.10)");
    EXPECT_EQ(entries("combo_port"), QStringList({"A: Temperature Quorblet [T1] (2.4.10)", "B",
                                                  "C: Temperature Quorblet 2.0 [T2] (2.4.10)", "D"}));
    EXPECT_EQ(shown("combo_port"), "C: Temperature Quorblet 2.0 [T2] (2.4.10)");
    EXPECT_EQ(shown("combo_quorblet_plugin"), "Temperature 2.0");
    EXPECT_EQ(entries("combo_quorblet_plugin_version"), QStringList({"2.4.11", "2.4.10"}));

    click("button_quorblet_flash");
    EXPECT_EQ(take_message(), "Successfully flashed Temperature 2.0 Quorblet plugin 2.4.11.");
    EXPECT_EQ(module.firmware(), NEWER);
    EXPECT_SOON(rows("tree_updates").contains("  Temperature Quorblet 2.0|T2|C|2.4.11|2.4.11"));
    EXPECT_EQ(tabs().size(), 3);
    EXPECT_EQ(shown("combo_port"), "C: Temperature Quorblet 2.0 [T2] (2.4.11)");

    choose("combo_port", "A: Temperature Quorblet [T1] (2.4.10)");
    EXPECT_EQ(shown("combo_quorblet_plugin"), "Temperature");
    click("button_quorblet_flash");
    EXPECT_EQ(take_message(), "Successfully flashed Temperature Quorblet plugin 2.4.11.\n"
                              "New plugin will be used after reset of the connected Quorb.");
    EXPECT_EQ(classic.firmware(), master.firmware());
    master.restart();
    EXPECT_SOON(rows("tree_updates").contains("  Temperature Quorblet|T1|A|2.4.11|2.4.11"));
}

TEST_F(UpdatesWindowTest, CanRetryAfterAModuleWasUnplugged) {
    open_module("c");
    module.misbehave({.delay = 50ms}, "write_firmware");
    click("button_quorblet_flash");
    EXPECT_SOON(module.requests("write_firmware").size() > 5);
    simulator.unplug("T2");
    EXPECT_THAT(take_message().toStdString(), testing::StartsWith("Could not write plugin: "));
    EXPECT_SOON(rows("tree_updates").filter("T2").isEmpty());

    SimulatedDevice &again = simulator.plug<QuorbletTemperatureV2>("T2", {.parent = "M1", .position = 'c'});
    again.set("get_bootloader_mode", QuorbletTemperatureV2::BOOTLOADER_MODE_BOOTLOADER);
    EXPECT_SOON(rows("tree_updates").filter("T2").size() == 1);
    window->show_quorblet_update("M1", "c");
    click("button_quorblet_flash");
    EXPECT_EQ(take_message(), "Successfully flashed Temperature 2.0 Quorblet plugin 2.4.11.");
    EXPECT_EQ(again.firmware(), NEWER);
}

TEST_F(UpdatesWindowTest, LeavesNoModuleHalfWrittenWhenTheProgramEnds) {
    open_module("c");
    module.misbehave({.delay = 20ms}, "write_firmware");
    click("button_quorblet_flash");
    EXPECT_SOON(module.requests("write_firmware").size() > 3);
    window->shut_down();
    EXPECT_EQ(module.firmware(), NEWER);
    EXPECT_FALSE(window->findChild<ProgressDialog *>()->isVisible());
}

TEST_F(UpdatesWindowTest, FlashingCancelsADisconnectThatWaitsForCleanUps) {
    open_module("c");
    auto clean_up = std::make_unique<SlowCleanUp>(window.get());
    click("button_connect");
    module.misbehave({.delay = 20ms}, "write_firmware");
    click("button_quorblet_flash");
    EXPECT_SOON(module.requests("write_firmware").size() > 3);
    clean_up.reset();
    EXPECT_EQ(take_message(), "Successfully flashed Temperature 2.0 Quorblet plugin 2.4.11.");
    EXPECT_EQ(module.firmware(), NEWER);
    EXPECT_EQ(text("button_connect"), "Disconnect");
}

TEST_F(UpdatesWindowTest, FlashesNothingThatCouldNotBeDownloaded) {
    open_module("c");
    server.answer(MODULE_FILE + ".zbin", {"HTTP/1.1 200 OK\r\nContent-Length: 5000\r\n\r\nPK"});
    click("button_quorblet_flash");
    EXPECT_THAT(take_message().toStdString(),
                testing::StartsWith("Failed to download Temperature 2.0 Quorblet plugin 2.4.11.<br/><br/>"));
    const std::pair<std::string, const char *> errors[] = {{BROKEN, "500: Broken"}, {NOT_FOUND, "404: Not Found"}};
    for (const auto &[answer, error] : errors) {
        server.answer(MODULE_FILE + ".zbin", {answer});
        click("button_quorblet_flash");
        EXPECT_THAT(take_message().toStdString(), testing::EndsWith(error));
    }
    server.put(MODULE_FILE + ".bin", "plugin");
    click("button_quorblet_flash");
    EXPECT_EQ(take_message(), "Cannot flash Classic plugin onto Co-Processor Quorblet");
    EXPECT_TRUE(module.requests("set_bootloader_mode").empty());

    server.put("/firmwares/quorblets/temperature/quorblet_temperature_firmware_2_4_11.bin",
               "\n<!DOCTYPE html>\n<title>Not found</title>");
    choose("combo_port", "A: Temperature Quorblet [T1] (2.4.10)");
    click("button_quorblet_flash");
    EXPECT_THAT(take_message().toStdString(), testing::EndsWith("The server sent a web page instead of the file"));
    EXPECT_TRUE(master.requests("write_quorblet_plugin").empty());
}

TEST_F(UpdatesWindowTest, UpdatesAllModulesAndRestartsTheirBoardOnce) {
    publish_updates(server, simulator);
    open_updates();
    EXPECT_SOON(is_enabled("button_auto_update_all_quorblets"));
    click("button_auto_update_all_quorblets");
    EXPECT_EQ(take_message(), "There are Quorb firmware updates are available.");
    EXPECT_EQ(module.firmware(), NEWER);
    EXPECT_EQ(classic.firmware(), NEWER);
    EXPECT_EQ(master.requests("reset").size(), 1);
    EXPECT_SOON(rows("tree_updates").filter("|2.4.11|2.4.11").size() == 2);
}

TEST_F(UpdatesWindowTest, EndsAnAutoUpdateAtTheFirstFailureAndSearchesAgain) {
    publish_updates(server, simulator);
    server.answer(MODULE_FILE + ".zbin", {BROKEN});
    open_updates();
    EXPECT_SOON(is_enabled("button_auto_update_all_quorblets"));
    server.take_requests();
    click("button_auto_update_all_quorblets");
    const std::string message = take_message().toStdString();
    EXPECT_THAT(message, testing::StartsWith("Failed to download Temperature 2.0 Quorblet plugin 2.4.11."));
    EXPECT_THAT(message, testing::HasSubstr("HTTP Error 500: Broken"));
    const auto *search = find<QWidget>("button_search_for_updates");
    EXPECT_SOON(search->isEnabled());
    EXPECT_EQ(search->window()->focusWidget(), search) << "the next key press doesn't update all modules";
    EXPECT_THAT(server.take_requests(), testing::Contains("/latest_versions.txt"));
    EXPECT_TRUE(master.requests("reset").empty());
}

TEST_F(UpdatesWindowTest, LeavesTheFocusAloneIfTheUserHasGoneOnDuringASearch) {
    open_updates();
    click("button_search_for_updates");
    window->show_quorblet_update("M1", "c"); // e.g. from a detached tab
    auto *uid = find<QWidget>("edit_uid");
    uid->setFocus();
    EXPECT_SOON(is_enabled("button_search_for_updates"));
    EXPECT_EQ(uid->window()->focusWidget(), uid);
}

TEST_F(UpdatesWindowTest, NamesTheModuleThatAnAutoUpdateLeavesWithoutItsFirmware) {
    publish_updates(server, simulator);
    module.misbehave({.silent = true}, "write_firmware");
    open_updates();
    EXPECT_SOON(is_enabled("button_auto_update_all_quorblets"));
    click("button_auto_update_all_quorblets");
    EXPECT_THAT(take_message().toStdString(),
                testing::StartsWith("Temperature Quorblet 2.0 [T2] (2.4.10): Could not write plugin: "));
}

TEST_F(UpdatesWindowTest, ReportsAFailedSearchAndStillFlashesFiles) {
    SimulatedDevice &kvx = simulator.plug<KVXUnknown>("K1", {.parent = "M1", .position = 'd', .identifier = 2001});
    open_updates();
    const std::pair<std::string, QString> faults[] = {
        {NOT_FOUND, "Update information on 127.0.0.1 is malformed (error code 5).<br/><br/>Please report this error to "
                    "<a href=\"mailto:help@maker\">help@maker</a>."},
        {DownloadServer::found("a:b"),
         "Update information on 127.0.0.1 is malformed (error code 2).<br/><br/>Please report this error to "
         "<a href=\"mailto:help@maker\">help@maker</a>."},
    };
    for (const auto &[answer, text] : faults) {
        server.answer("/latest_versions.txt", {answer});
        server.answer("/all_versions.txt", {answer});
        click("button_search_for_updates");
        EXPECT_EQ(take_message(), text + "<br/><br/>Firmwares and plugins can be flashed from local files only.");
        EXPECT_TRUE(is_enabled("button_search_for_updates"));
    }

    window->show_quorblet_update("M1", "c");
    EXPECT_EQ(entries("combo_quorblet_plugin"), QStringList("Custom..."));
    EXPECT_FALSE(is_enabled("button_quorblet_flash"));
    const QTemporaryDir folder;
    const auto write = [&](const SimulatedDevice &device) {
        QFile file(folder.filePath(QString::number(device.identifier())));
        file.open(QFile::WriteOnly);
        file.write(QByteArray::fromStdString(firmware_file(device, NEWER)));
        return file.fileName();
    };
    auto *path = find<QLineEdit>("edit_quorblet_plugin_file");
    path->setText(folder.path());
    EXPECT_TRUE(find<QWidget>("label_quorblet_plugin_file_missing")->isVisible());
    EXPECT_FALSE(is_enabled("button_quorblet_flash"));
    const std::pair<const char *, SimulatedDevice &> modules[] = {{"c", module}, {"d", kvx}};
    for (const auto &[port, device] : modules) {
        window->show_quorblet_update("M1", port);
        path->setText(write(device));
        click("button_quorblet_flash");
        EXPECT_EQ(take_message(), "Successfully flashed plugin.");
        EXPECT_EQ(device.firmware(), NEWER);
    }
}

TEST_F(UpdatesWindowTest, KeepsWhatTheUserHasChosen) {
    open_module("c");
    const auto refresh = [this] { window->findChild<UpdatesWindow *>()->refresh(); };
    choose("combo_quorblet_plugin_version", "2.4.10");
    refresh();
    EXPECT_EQ(shown("combo_quorblet_plugin_version"), "2.4.10");
    for (const QString chosen : {"Custom...", "Select...", "Temperature"}) { // the field for the file is still empty
        choose("combo_quorblet_plugin", chosen);
        refresh();
        EXPECT_EQ(shown("combo_quorblet_plugin"), chosen);
    }
    find<QLineEdit>("edit_quorblet_plugin_file")->setText("/some/file");
    refresh();
    EXPECT_EQ(shown("combo_quorblet_plugin"), "Temperature");
    window->show_quorblet_update("M1", "c");
    EXPECT_EQ(shown("combo_quorblet_plugin"), "Temperature 2.0");
    EXPECT_EQ(shown("combo_quorblet_plugin_version"), "2.4.11");
    choose("combo_port", "B");
    EXPECT_EQ(shown("combo_quorblet_plugin"), "Custom...");
}

// Otherwise, the next click on "Flash" would write the chosen file to another module.
TEST_F(UpdatesWindowTest, SelectsNoOtherModuleWhileTheChosenOneRestarts) {
    const auto plug_in_module = [this] {
        simulator.plug<QuorbletTemperatureV2>("T3", {.parent = "M1", .position = 'y'}); // the board has no such port
    };
    const auto restart_board = [this] {
        simulator.unplug("M1");
        EXPECT_SOON(entries("combo_parent").size() == 1);
        EXPECT_FALSE(is_enabled("button_quorblet_flash"));
        simulator.plug<QuorbMaster>("M1");
        simulator.plug<QuorbletTemperature>("T1", {.parent = "M1", .position = 'a'});
        EXPECT_SOON(entries("combo_parent").size() == 2 && rows("tree_updates").filter("T1").size() == 1);
    };
    QTemporaryFile file;
    file.open();
    simulator.plug<QuorbMaster>("M2");
    simulator.plug<QuorbletTemperature>("T4", {.parent = "M2", .position = 'b'});
    plug_in_module();
    open_updates();
    window->show_quorblet_update("M1", "y");
    find<QLineEdit>("edit_quorblet_plugin_file")->setText(file.fileName());
    const QString chosen = shown("combo_port");
    restart_board();
    EXPECT_FALSE(is_enabled("button_quorblet_flash")) << "only the board is there again";
    plug_in_module();
    EXPECT_SOON(shown("combo_port") == chosen);
    EXPECT_TRUE(is_enabled("button_quorblet_flash"));

    simulator.unplug("M1");
    EXPECT_SOON(entries("combo_parent").size() == 1);
    auto *tab_widget = find<QTabWidget>("tab_widget");
    const auto reopen_tab = [tab_widget, tab = tab_widget->currentIndex()] {
        tab_widget->setCurrentIndex(0);
        tab_widget->setCurrentIndex(tab);
    };
    reopen_tab();
    EXPECT_FALSE(is_enabled("button_quorblet_flash"));
    find<QLineEdit>("edit_quorblet_plugin_file")->clear();
    reopen_tab();
    EXPECT_TRUE(shown("combo_port").contains("[T4]")) << "there is no file to be written to the wrong module";
    simulator.plug<QuorbMaster>("M1");
    EXPECT_SOON(entries("combo_parent").size() == 2);
    EXPECT_TRUE(shown("combo_parent").contains("[M2]"));

    plug_in_module();
    EXPECT_SOON(rows("tree_updates").filter("T3").size() == 1);
    window->show_quorblet_update("M1", "y");
    simulator.unplug("T3");
    EXPECT_SOON(shown("combo_port").isEmpty());
    reopen_tab();
    EXPECT_EQ(shown("combo_port"), "A");
}

TEST_F(UpdatesWindowTest, TellsModulesWithoutAParentApart) {
    simulator.plug("hat", "H1");
    simulator.plug("hat", "H2");
    open_updates();
    window->show_quorblet_update("0", "i");
    auto *port = find<QComboBox>("combo_port");
    port->setCurrentIndex(1);
    const QString chosen = port->currentText();
    simulator.unplug("H2");
    EXPECT_SOON(port->count() == 1);
    EXPECT_EQ(port->currentText(), "");
    simulator.plug("hat", "H2");
    EXPECT_SOON(port->currentText() == chosen);
}

TEST_F(UpdatesWindowTest, WritesUids) {
    open_module("c");
    const std::pair<QString, QString> faults[] = {
        {"", "UID cannot be empty"},   {"a0", "UID cannot contain '0'"},
        {"7xwQ9h", "UID is too long"}, {"zzzzzzzzzzzzzzzz", "UID is too long"},
        {"1", "UID is invalid"},       {"2", "UID is invalid"},
    };
    for (const auto &[uid, message] : faults) {
        type("edit_uid", uid);
        if (uid.isEmpty())
            find<QLineEdit>("edit_uid")->clear();
        click("button_save_uid");
        EXPECT_EQ(take_message(), message);
    }
    EXPECT_TRUE(module.requests("write_uid").empty());

    type("edit_uid", "1new");
    QTest::keyClick(find<QWidget>("edit_uid"), Qt::Key_Return);
    EXPECT_TRUE(window->findChildren<QMessageBox *>().isEmpty());
    click("button_save_uid");
    EXPECT_EQ(take_message(), "Successfully wrote UID.\nNew UID will be used after reset of the connected Quorb.");
    click("button_load_uid");
    EXPECT_SOON(find<QLineEdit>("edit_uid")->text() == "new");
    master.restart();
    EXPECT_SOON(rows("tree_updates").contains("  Temperature Quorblet 2.0|new|C|2.4.10|2.4.11"));

    module.misbehave({.delay = 200ms, .error_code = 1}, "read_uid");
    click("button_load_uid");
    type("edit_uid", "typed");
    EXPECT_EQ(take_message(), "Could not read UID: Invalid parameter");
    EXPECT_EQ(find<QLineEdit>("edit_uid")->text(), "typed");

    choose("combo_port", "A: Temperature Quorblet [T1] (2.4.10)");
    master.answer("read_quorblet_uid", [] { return 5; });
    click("button_save_uid");
    EXPECT_EQ(take_message(), "Could not write UID: Verification failed");
    master.misbehave({.error_code = 2}, "write_quorblet_uid");
    click("button_save_uid");
    EXPECT_EQ(take_message(), "Could not write UID: Not supported");
    master.misbehave({.error_code = 1}, "read_quorblet_uid");
    click("button_load_uid");
    EXPECT_EQ(take_message(), "Could not read UID: Invalid parameter");
    EXPECT_EQ(find<QLineEdit>("edit_uid")->text(), "");
}

TEST_F(UpdatesWindowTest, FlashesAnExtensionThroughItsBoard) {
    master.set("get_extension_type", QuorbMaster::EXTENSION_TYPE_WIFI2, 0);
    publish_updates(server, simulator);
    open(ServerAccess());
    connect_to_simulator(4);
    click("button_updates_flashing");
    EXPECT_SOON(rows("tree_updates").filter("WIFI").size() == 1);
    EXPECT_SOON(rows().last() == "  WIFI Extension 2.0||Ext0|2.1.5|2.1.7");
    window->show_extension_update("M1");
    EXPECT_EQ(shown("combo_extension_firmware"), "WIFI 2.0");
    EXPECT_SOON(is_enabled("button_extension_flash"));
    click("button_extension_flash");
    EXPECT_EQ(take_message(), "Successfully flashed WIFI 2.0 Extension firmware 2.1.7.\n"
                              "Master Quorb will now restart automatically.");
    EXPECT_EQ(master.requests("reset").size(), 1);

    // The board refuses to start the extension's bootloader.
    EXPECT_SOON(is_enabled("button_extension_flash"));
    master.misbehave({.error_code = 3}, "start_wifi2_bootloader");
    click("button_extension_flash");
    EXPECT_THAT(take_message().toStdString(), testing::StartsWith("Error during Extension flashing: "));

    QTemporaryFile file;
    file.open();
    find<QLineEdit>("edit_extension_firmware_file")->setText(file.fileName());
    choose("combo_extension_firmware", "Custom...");
    click("button_extension_flash");
    EXPECT_EQ(take_message(), "Firmware file does not have correct format");
}

TEST_F(UpdatesWindowTest, SelectsNoOtherExtensionWhileTheChosenOneRestarts) {
    const auto plug_in = [this](const std::string &uid) {
        simulator.plug<QuorbMaster>(uid).set("get_extension_type", QuorbMaster::EXTENSION_TYPE_WIFI2, 0);
    };
    QTemporaryFile file;
    file.open();
    plug_in("M2");
    plug_in("M3");
    open(ServerAccess());
    connect_to_simulator(7);
    click("button_updates_flashing");
    EXPECT_SOON(entries("combo_extension").size() == 2);
    window->show_extension_update("M3");
    find<QLineEdit>("edit_extension_firmware_file")->setText(file.fileName());
    const QString chosen = shown("combo_extension");
    EXPECT_SOON(is_enabled("button_extension_flash"));
    simulator.unplug("M3");
    EXPECT_SOON(entries("combo_extension").size() == 1);
    EXPECT_FALSE(is_enabled("button_extension_flash"));
    plug_in("M3");
    EXPECT_SOON(shown("combo_extension") == chosen);
}

TEST(ProgressDialog, KeepsItsWidthWithALongFileName) {
    ProgressDialog dialog(nullptr);
    dialog.reset("Writing plugin: " + QString(230, 'x'), 1);
    EXPECT_LE(dialog.minimumSizeHint().width(), dialog.minimumWidth());
}
