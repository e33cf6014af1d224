#include <gmock/gmock.h>

#include "tests/plugin_system/master_tab.h"

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::IsEmpty;

namespace {

std::vector<Call> numbered(const std::string &function, const std::vector<int> &addresses) {
    std::vector<Call> calls;
    for (int address : addresses)
        calls.push_back({function, {{"num", calls.size()}, {"address", address}}});
    return calls;
}

} // namespace

TEST_F(MasterTab, FindsItsExtensions) {
    struct Case {
        std::array<uint8_t, 3> firmware;
        std::vector<std::string> present;
        QStringList records, pages;
        QString text;
    };
    const std::vector<std::string> all = {"is_chibi_present", "is_rs485_present", "is_wifi_present",
                                          "is_ethernet_present", "is_wifi2_present"};
    const Case cases[] = {
        {{2, 4, 0}, {}, {}, {}, "None Present"},
        {{2, 4, 0}, {all[3], all[1]}, {"RS485 Extension", "Ethernet Extension"}, {"RS485", "Ethernet"}, "2 Present"},
        // Only two extensions get a record.
        {{2, 1, 0}, all, {"Chibi Extension", "RS485 Extension"}, {"Chibi", "RS485", "WIFI", "Ethernet"}, "4 Present"},
        {{2, 0, 9}, {all[2], all[3], all[4]}, {"WIFI Extension"}, {"WIFI"}, "1 Present"},
        {{2, 3, 9}, {all[4]}, {}, {}, "None Present"},
        {{2, 4, 0}, {all[4]}, {"WIFI Extension 2.0"}, {"WIFI 2.0"}, "1 Present"},
        {{2, 4, 0}, {all[4], all[2]}, {"WIFI Extension", "WIFI Extension 2.0"}, {"WIFI", "WIFI 2.0"}, "2 Present"},
    };
    for (const Case &c : cases) {
        SCOPED_TRACE(c.text.toStdString() + " with firmware 2." + std::to_string(c.firmware[1]));
        plug(c.firmware);
        for (const std::string &function : c.present)
            master->set(function, true);
        bench.log.clear();
        open();

        QStringList records, pages;
        for (const auto &extension : tab->device_info()->extensions) {
            if (extension)
                records += extension->name;
        }
        auto *tabs = tab->findChild<QTabWidget *>();
        for (int i = 0; i < tabs->count(); ++i)
            pages += tabs->tabText(i);
        EXPECT_EQ(records, c.records);
        EXPECT_EQ(pages, c.pages);
        EXPECT_EQ(tabs->isVisible(), !pages.isEmpty());
        EXPECT_EQ(text_of("label_extensions"), c.text);
        EXPECT_THAT(bench.log, ElementsAre("updated the tree"));
        const auto &info = dynamic_cast<QuorbMasterInfo &>(*tab->device_info());
        EXPECT_EQ(info.connection_type->has_value(), c.firmware >= (std::array<uint8_t, 3>{2, 4, 0}));

        get_main_window()->remove_device_tab("abc");
        bench.simulator.unplug("abc");
    }
}

TEST_F(MasterTab, ShowsAnExtensionThatAnswersAfterTheTabWasOpened) {
    plug_with(QuorbMaster::EXTENSION_TYPE_ETHERNET);
    master->misbehave({.error_code = 3, .requests = 1}, "is_ethernet_present"); // like a lost answer
    tab = bench.add("abc");
    tab->start_plugin(); // before the first answer is handled
    EXPECT_EQ(text_of("label_extensions"), "None Present");
    EXPECT_TRUE(bench.wait_for([&] { return text_of("label_extensions") == "1 Present"; }));
    EXPECT_TRUE(bench.wait_for([&] { return can_save(); })) << "the page has read its settings";
}

TEST_F(MasterTab, ShowsTheStackAndSwitchesTheStatusLed) {
    plug({2, 3, 2});
    master->set("get_stack_voltage", 12'049);
    master->set("get_stack_current", 1'250);
    open();
    EXPECT_EQ(tab->name(), "Master Quorb 2.1");
    EXPECT_EQ(text_of("label_stack_voltage"), "12 V");
    EXPECT_EQ(text_of("label_stack_current"), "1.250 A");

    QAction *led = tab->get_configs().at(0).actions.at(0);
    EXPECT_TRUE(led->isChecked());
    led->trigger();
    tab->get_actions().at(0).actions.at(0)->trigger();
    bench.finish_calls();
    EXPECT_THAT(take_written(), ElementsAre(Call("disable_status_led", nullptr), Call("reset", nullptr)));

    get_main_window()->remove_device_tab("abc");
    bench.simulator.unplug("abc");
    plug({2, 3, 1});
    open();
    EXPECT_THAT(tab->get_configs(), IsEmpty()) << "its LED can't be switched";
}

TEST_F(MasterTab, ShowsNewFirmwareForTheWifiExtension) {
    plug_with(QuorbMaster::EXTENSION_TYPE_WIFI2);
    master->set("get_wifi2_firmware_version", {2, 1, 3});
    LatestFirmwares latest;
    latest.firmware_infos["master"].firmware_version_latest = {2, 5, 0};
    latest.extension_firmware_infos["wifi_v2"].firmware_version_latest = {2, 1, 4};
    inventory().update_latest_fws(latest);
    open();
    const auto update_icon = [&] {
        return bench.tabs.tabBar()->tabButton(bench.tabs.indexOf(tab->device_info()->tab_window), QTabBar::RightSide);
    };
    const auto tool_tip = [&] { return update_icon() ? update_icon()->toolTip() : ""; };
    inventory().update_firmware_version_latest(*tab->device_info());
    inventory().sync();
    EXPECT_EQ(tool_tip(), "Update available") << "the extension's version is not known yet";
    ASSERT_TRUE(bench.wait_for([&] { return tool_tip() == "WIFI Extension 2.0 Update available"; }));
    const auto page_icon = [&] { return tab->findChild<QTabWidget *>()->tabBar()->tabButton(0, QTabBar::LeftSide); };
    const auto &page_button = find<QPushButton>("button_update");
    EXPECT_TRUE(page_button.isVisible());
    bench.log.clear();
    QTest::mousePress(update_icon(), Qt::LeftButton);
    QTest::mousePress(page_icon(), Qt::LeftButton);
    find<QPushButton>("button_update").click();
    const QString update = "update extension of abc";
    EXPECT_THAT(bench.log, ElementsAre(update, update, update));

    tab->device_info()->mark_as_changed(); // e.g. a module has been connected
    inventory().sync();
    EXPECT_TRUE(page_icon()->isVisible());

    inventory().reset_latest_fws();
    EXPECT_FALSE(update_icon());
    EXPECT_FALSE(page_icon());
    EXPECT_FALSE(page_button.isVisible());
}

TEST_F(MasterTab, SetsTheTypeOfAnExtension) {
    plug();
    master->set("get_extension_type", 6, 0); // a type newer than this program
    master->set("get_extension_type", 2, 1);
    open();
    find<QPushButton>("button_configure").click();
    auto *dialog = tab->findChild<QDialog *>();
    auto &save = *dialog->findChild<QPushButton *>("button_save");
    auto &type = *dialog->findChild<QComboBox *>("combo_type");
    EXPECT_FALSE(save.isEnabled()) << "before the present type is known";
    bench.finish_calls();
    EXPECT_EQ(type.currentText(), "None");
    select("combo_extension", "1");
    bench.finish_calls();
    EXPECT_EQ(type.currentText(), "RS485");

    type.setCurrentText("Ethernet");
    save.click();
    EXPECT_EQ(take_message(), "Successfully saved extension type");
    EXPECT_THAT(take_written(), ElementsAre(Call("set_extension_type", {{"extension", 1}, {"exttype", 4}})));
    master->misbehave({.error_code = 3}, "get_extension_type");
    save.click();
    EXPECT_EQ(take_message(), "Could not save extension type");

    // After a failed read, the dialog works again when it is reopened.
    select("combo_extension", "0");
    bench.finish_calls();
    EXPECT_FALSE(save.isEnabled());
    master->misbehave({});
    dialog->close();
    find<QPushButton>("button_configure").click();
    bench.finish_calls();
    EXPECT_TRUE(save.isEnabled());
}

TEST_F(MasterTab, SavesNothingThatItHasNotRead) {
    const std::pair<int, std::vector<std::string>> cases[] = {
        {QuorbMaster::EXTENSION_TYPE_CHIBI, {"get_chibi_address", "get_chibi_slave_address", "get_chibi_channel"}},
        {QuorbMaster::EXTENSION_TYPE_RS485, {"get_rs485_configuration", "get_rs485_address"}},
        {QuorbMaster::EXTENSION_TYPE_ETHERNET,
         {"get_ethernet_configuration", "get_ethernet_status", "get_ethernet_websocket_configuration",
          "get_ethernet_authentication_secret"}},
        {QuorbMaster::EXTENSION_TYPE_WIFI, {"get_wifi_configuration", "get_wifi_encryption", "get_wifi_power_mode"}},
    };
    for (const auto &[type, functions] : cases) {
        for (const std::string &function : functions) {
            SCOPED_TRACE(function);
            plug_with(type);
            master->misbehave({.error_code = 3}, function);
            open();
            EXPECT_FALSE(can_save());
            EXPECT_GE(tab->error_count(), 1);
            get_main_window()->remove_device_tab("abc");
            bench.simulator.unplug("abc");
        }
    }
}

TEST_F(MasterTab, AsksAgainForWhatWasNotAnswered) {
    plug_with(QuorbMaster::EXTENSION_TYPE_RS485);
    master->misbehave({.error_code = 3, .requests = 1}, "get_rs485_configuration");
    open();
    EXPECT_FALSE(can_save());
    EXPECT_TRUE(bench.wait_for([&] { return can_save(); }));
}

TEST_F(MasterTab, ChibiOffersTheChannelsOfTheBand) {
    plug_with(QuorbMaster::EXTENSION_TYPE_CHIBI);
    master->set("get_chibi_frequency", QuorbMaster::CHIBI_FREQUENCY_OQPSK_915_MHZ);
    master->set("get_chibi_channel", 7);
    open();
    const auto &channel = find<QComboBox>("combo_channel");
    EXPECT_EQ(channel.currentText(), "7");
    const std::array<QString, 2> steps[] = {{"BPSK40 915Mhz", "7"},
                                            {"OQPSK 780Mhz (China)", "0"},
                                            {"OQPSK 915Mhz (US)", "1"},
                                            {"OQPSK 780Mhz (China)", "1"},
                                            {"OQPSK 868Mhz (Europe)", "0"}};
    for (const auto &[band, expected] : steps) {
        select("combo_frequency", band);
        EXPECT_EQ(channel.currentText(), expected) << band.toStdString();
    }
}

TEST_F(MasterTab, ChibiSavesBothRoles) {
    plug_with(QuorbMaster::EXTENSION_TYPE_CHIBI);
    master->set("get_chibi_address", 3);
    master->set("get_chibi_master_address", 3);
    master->set("get_chibi_slave_address", 17, 0);
    master->set("get_chibi_slave_address", 23, 1);
    master->set("get_chibi_signal_strength", 61);
    open();
    EXPECT_EQ(text_of("label_signal_strength"), "61 dBm");
    EXPECT_EQ(find<QComboBox>("combo_type").currentText(), "Master");
    EXPECT_FALSE(find<QSpinBox>("spin_master_address").isVisible());
    auto &slaves = find<QLineEdit>("edit_slave_addresses");
    EXPECT_EQ(slaves.text(), "17, 23");

    select("combo_frequency", "OQPSK 915Mhz (US)");
    slaves.setText(" 5 , 6");
    EXPECT_EQ(save(), SAVED);
    std::vector<Call> expected = {{"set_chibi_frequency", 1},
                                  {"set_chibi_channel", 1},
                                  {"set_chibi_address", 3},
                                  {"set_chibi_master_address", 3}};
    std::ranges::copy(numbered("set_chibi_slave_address", {5, 6, 0}), std::back_inserter(expected));
    EXPECT_THAT(take_written(), ElementsAreArray(expected));

    select("combo_type", "Slave");
    EXPECT_FALSE(slaves.isVisible());
    find<QSpinBox>("spin_master_address").setValue(9);
    EXPECT_EQ(save(), SAVED);
    EXPECT_THAT(take_written(), ElementsAre(Call("set_chibi_frequency", 1), Call("set_chibi_channel", 1),
                                            Call("set_chibi_address", 3), Call("set_chibi_master_address", 9)));

    master->answer("get_chibi_channel", [] { return 2; });
    EXPECT_EQ(save(), "Could not save configuration.") << "it reads back another channel";
}

TEST_F(MasterTab, AnUnknownRadioBandIsNotSaved) {
    plug_with(QuorbMaster::EXTENSION_TYPE_CHIBI);
    master->set("get_chibi_frequency", 200);
    open();
    EXPECT_EQ(find<QComboBox>("combo_frequency").currentIndex(), -1);
    EXPECT_EQ(save(), "Could not save configuration.");
    EXPECT_THAT(take_written(), IsEmpty());
}

TEST_F(MasterTab, RS485SavesTheBus) {
    plug_with(QuorbMaster::EXTENSION_TYPE_RS485);
    master->set("get_rs485_configuration", {{"speed", 500'000}, {"parity", "e"}, {"stopbits", 2}});
    master->set("get_rs485_address", 0);
    for (int i = 0; i < 40; ++i)
        master->set("get_rs485_slave_address", i + 1, i);
    enumeration_type = IPConnection::ENUMERATION_TYPE_CONNECTED;
    open();
    const auto asked_for_slaves = [&] {
        const auto requests = bench.simulator.requests();
        return std::ranges::count(requests, "enumerate", &Request::function);
    };
    EXPECT_EQ(asked_for_slaves(), 3) << "finish_calls asks twice, the page once";
    auto &slaves = find<QLineEdit>("edit_slave_addresses");
    EXPECT_TRUE(slaves.text().endsWith("30, 31, 32")) << slaves.text().toStdString();

    slaves.setText("17, 23, 42");
    EXPECT_EQ(save(), SAVED);
    std::vector<Call> expected = {{"set_rs485_configuration", {{"speed", 500'000}, {"parity", "e"}, {"stopbits", 2}}},
                                  {"set_rs485_address", 0}};
    std::ranges::copy(numbered("set_rs485_slave_address", {17, 23, 42, 0}), std::back_inserter(expected));
    EXPECT_THAT(take_written(), ElementsAreArray(expected));

    slaves.clear();
    EXPECT_EQ(save(), SAVED);
    EXPECT_EQ(take_written().size(), 2) << "the list stays as it was";

    select("combo_type", "Slave");
    find<QSpinBox>("spin_address").setValue(7);
    EXPECT_EQ(save(), SAVED);
    EXPECT_EQ(take_written().back(), Call("set_rs485_address", 7));
    master->misbehave({.error_code = 3}, "get_rs485_address");
    EXPECT_EQ(save(), "Could not save configuration.");
}

TEST_F(MasterTab, WritesNothingForAWrongSlaveList) {
    plug_with(QuorbMaster::EXTENSION_TYPE_RS485);
    open();
    const QString not_a_list = "Could not save configuration: "
                               "Slave address list was not a list of integers separated by ','";
    const std::pair<QString, QString> cases[] = {{"1,,2", not_a_list},
                                                 {"1;2", not_a_list},
                                                 {"1,2,", not_a_list},
                                                 {"0x10", not_a_list},
                                                 {"1,256", "Could not save configuration."},
                                                 {"-1", "Could not save configuration."}};
    for (const auto &[text, message] : cases) {
        SCOPED_TRACE(text.toStdString());
        find<QLineEdit>("edit_slave_addresses").setText(text);
        EXPECT_EQ(save(), message);
        EXPECT_THAT(take_written(), IsEmpty());
    }
}

TEST_F(MasterTab, RS485CountsErrorsOnlyWhenItKnowsThem) {
    plug_with(QuorbMaster::EXTENSION_TYPE_RS485);
    master->set("get_rs485_error_log", 12);
    open();
    EXPECT_EQ(text_of("label_crc_errors"), "12");
    master->misbehave({.error_code = 3}, "get_rs485_error_log");
    EXPECT_TRUE(bench.wait_for([&] { return text_of("label_crc_errors") == "?"; }));
}

TEST_F(MasterTab, EthernetSavesWhatItShows) {
    const json addresses = {{"ip", {10, 0, 0, 5}}, {"subnet_mask", {255, 0, 0, 0}}, {"gateway", {10, 0, 0, 1}}};
    for (const bool has_websockets : {false, true}) {
        SCOPED_TRACE(has_websockets);
        plug_with(QuorbMaster::EXTENSION_TYPE_ETHERNET, {2, uint8_t(has_websockets ? 2 : 1), 0});
        json configuration = {{"connection", 1}, {"port", 4280}};
        configuration.update(addresses);
        master->set("get_ethernet_configuration", configuration);
        master->set("get_ethernet_websocket_configuration", {{"sockets", 2}, {"port", 4281}});
        master->set("get_ethernet_authentication_secret", "open sesame");
        open();
        EXPECT_EQ(save(), SAVED);
        std::vector<Call> expected = {{"set_ethernet_configuration", configuration},
                                      {"set_ethernet_hostname", "quorb"},
                                      {"set_ethernet_mac_address", {64, 216, 85, 2, 161, 0}}};
        if (has_websockets) {
            expected.push_back({"set_ethernet_authentication_secret", "open sesame"});
            expected.push_back({"set_ethernet_websocket_configuration", {{"sockets", 2}, {"port", 4281}}});
        }
        EXPECT_THAT(take_written(), ElementsAreArray(expected));
        EXPECT_EQ(find<QSpinBox>("spin_max_connections_web").isEnabled(), has_websockets);
        EXPECT_EQ(find<QLineEdit>("edit_secret").isVisible(), has_websockets);

        // With DHCP, the addresses shown aren't written as static ones.
        select("combo_address", "DHCP");
        EXPECT_EQ(save(), SAVED);
        EXPECT_EQ(take_written()[0].second["ip"], json({0, 0, 0, 0}));
        master->answer("get_ethernet_configuration", [&] { return configuration; });
        EXPECT_EQ(save(), "Could not save configuration") << "it reads back the old addresses";

        get_main_window()->remove_device_tab("abc");
        bench.simulator.unplug("abc");
    }
}

TEST_F(MasterTab, EthernetKeepsAStaticAddressThatIsNotInUseYet) {
    plug_with(QuorbMaster::EXTENSION_TYPE_ETHERNET);
    json configuration = master->get("get_ethernet_configuration"), status = master->get("get_ethernet_status");
    configuration["connection"] = QuorbMaster::ETHERNET_CONNECTION_STATIC_IP;
    configuration["ip"] = {10, 0, 0, 5};
    status["ip"] = {192, 168, 0, 9};
    master->set("get_ethernet_configuration", configuration);
    master->answer("get_ethernet_status", [status] { return status; });
    open();
    EXPECT_EQ(save(), SAVED);
    EXPECT_EQ(take_written()[0].second["ip"], json({10, 0, 0, 5}));
}

TEST_F(MasterTab, EthernetChecksTextsBeforeItWrites) {
    plug_with(QuorbMaster::EXTENSION_TYPE_ETHERNET);
    open();
    auto &use_authentication = find<QCheckBox>("check_use_authentication");
    EXPECT_FALSE(use_authentication.isChecked());
    use_authentication.click();
    EXPECT_EQ(save(), "Secret cannot be empty while authentication is used");
    find<QLineEdit>("edit_secret").setText("Schlüssel");
    EXPECT_EQ(save(), "Secret cannot contain non-ASCII characters");
    use_authentication.click();
    find<QLineEdit>("edit_hostname").setText("Küche");
    EXPECT_EQ(save(), "Hostname cannot contain non-ASCII characters");
    EXPECT_THAT(take_written(), IsEmpty());
}

TEST_F(MasterTab, EthernetCouplesPortsAndConnections) {
    plug_with(QuorbMaster::EXTENSION_TYPE_ETHERNET);
    open();
    auto &port = find<QSpinBox>("spin_socket_port_plain");
    auto &web_port = find<QSpinBox>("spin_socket_port_web");
    const std::array<int, 4> cases[] = {// other port, old value, new value, and result
                                        {4280, 4279, 4280, 4281},
                                        {4280, 4281, 4280, 4279},
                                        {4280, 4223, 4280, 4281},
                                        {1, 2, 1, 2},
                                        {65535, 65534, 65535, 65534}};
    for (const auto &[other, from, to, expected] : cases) {
        for (const auto &[changed, fixed] : {std::pair(&port, &web_port), std::pair(&web_port, &port)}) {
            changed->setValue(1000);
            fixed->setValue(other);
            changed->setValue(from);
            changed->setValue(to);
            EXPECT_EQ(changed->value(), expected) << from << " to " << to;
            EXPECT_EQ(fixed->value(), other);
        }
    }

    // While 8080 is typed, the port is 80 for a moment, like the other one.
    web_port.setValue(80);
    port.setFocus();
    port.selectAll();
    QTest::keyClicks(&port, "8080");
    EXPECT_EQ(save(), SAVED);
    EXPECT_EQ(take_written()[0].second["port"], 8080);

    auto &connections = find<QSpinBox>("spin_max_connections_plain");
    auto &web_connections = find<QSpinBox>("spin_max_connections_web");
    connections.setValue(7);
    EXPECT_EQ(web_connections.value(), 0);
    web_connections.setValue(5);
    EXPECT_EQ(connections.value(), 2);
}
