#include <QGroupBox>
#include <QPlainTextEdit>
#include <QTextEdit>
#include <QTreeWidget>

#include "bindings/quorblet_nfc.h"
#include "tests/plugin_system/tab_cases.h"

namespace {

using NFC = QuorbletNFC;

constexpr int READY = 128, FAILED = 192, REQUEST_TAG_ID = 2, AUTHENTICATE = 3;

struct NFCRFIDTab : TabBench {
    NFCRFIDTab() : device(simulator.plug("nfc_rfid", "abc")), tab(open("abc")) {}

    void change(const std::string &control, const json &value = nullptr) { make_change(tab, {control, value}); }

    void scan(const std::string &type) {
        change("combo_tag_type", type);
        change("button_scan_for_tag");
        EXPECT_TRUE(wait_for([&] { return read->isEnabled(); })) << type;
    }

    void set_key(int byte) {
        for (int i = 0; i < 6; ++i)
            change("spin_key_byte_" + std::to_string(i), byte);
    }

    void expect_result(const QString &text) {
        EXPECT_TRUE(wait_for([&] { return result->toPlainText() == text; })) << result->toPlainText().toStdString();
    }

    SimulatedDevice &device;
    PluginBase *const tab;
    QPushButton *const read = tab->findChild<QPushButton *>("button_read_page");
    QPlainTextEdit *const result = tab->findChild<QPlainTextEdit *>("edit_result");
};

struct NFCTab : TabBench {
    // mode is that of the module when the tab opens.
    explicit NFCTab(int mode, const Placement &placement = {}) : device(simulator.plug("nfc", "abc", placement)) {
        device.set("get_mode", mode);
        tab = open("abc");
        finish_calls();
        take_written(device);
    }

    void change(const std::string &control, const json &value = nullptr) { make_change(panel(), {control, value}); }

    // Returns the visible panel, since the panels have controls of the same names.
    QWidget *panel() {
        for (const char *name : {"widget_card_emulation", "widget_p2p", "widget_reader"}) {
            if (auto *panel = tab->findChild<QWidget *>(name); !panel->isHidden())
                return panel;
        }
        return tab;
    }

    bool shows_status(const QString &text) {
        return wait_for([&] { return tab->findChild<QLabel *>("label_status")->text() == text; });
    }

    bool knows_tag() { return tab->findChild<QGroupBox *>("group_read")->isEnabled(); }

    void choose_tag_type(const std::string &type) {
        change("combo_tag_type", type);
        finish_calls();
        EXPECT_TRUE(wait_for([&] { return device.get("reader_get_state")["state"] == READY; }));
        EXPECT_TRUE(shows_status("Reader: Idle"));
    }

    // The simulated module has tags of all types, and each scan finds another one.
    void scan_for(const std::string &type) {
        choose_tag_type(type);
        for (int tags = 0; tags < 5 && !knows_tag(); ++tags) {
            change("button_scan_for_tag");
            next_request(device, "reader_get_tag_id_low_level");
            finish_calls();
        }
        EXPECT_TRUE(knows_tag()) << type;
    }

    void expect_result(const QString &text) {
        const auto *result = tab->findChild<QTextEdit *>("edit_result");
        EXPECT_TRUE(wait_for([&] { return result->toPlainText() == text; })) << result->toPlainText().toStdString();
    }

    SimulatedDevice &device;
    PluginBase *tab;
};

} // namespace

TEST(NFCRFIDTab, ReadsAndWritesPagesOfEachType) {
    NFCRFIDTab bench;
    EXPECT_FALSE(bench.read->isEnabled());
    const struct {
        const char *type, *id, *range, *read, *changed;
    } cases[] = {
        {"Mifare Classic", "04 1F A2 0B", "5", "Page 5: 50 51 52 53 54 55 56 57 58 59 5A 5B 5C 5D 5E 5F",
         "Page 5: 50 AB 52 53 54 55 56 57 58 59 5A 5B 5C 5D 5E 5F"},
        {"NFC Forum Type 1", "10 21 32 43 54 65 76", "5-6",
         "Page 5: 28 29 2A 2B 2C 2D 2E 2F\nPage 6: 30 31 32 33 34 35 36 37",
         "Page 5: 28 AB 2A 2B 2C 2D 2E 2F\nPage 6: 30 31 32 33 34 35 36 37"},
        {"NFC Forum Type 2", "04 62 0C DA 3E 49 80", "5-8",
         "Page 5: 14 15 16 17\nPage 6: 18 19 1A 1B\nPage 7: 1C 1D 1E 1F\nPage 8: 20 21 22 23",
         "Page 5: 14 AB 16 17\nPage 6: 18 19 1A 1B\nPage 7: 1C 1D 1E 1F\nPage 8: 20 21 22 23"},
    };
    bench.set_key(0xff);
    for (const auto &c : cases) {
        SCOPED_TRACE(c.type);
        bench.scan(c.type);
        expect_shown(bench.tab, {QString("Found tag with ID <b>%1</b>").arg(c.id), QString("Read Page ") + c.range,
                                 QString("Write Page ") + c.range});
        bench.change("button_read_page");
        bench.expect_result(c.read);
        bench.change("spin_byte_1", 0xab);
        bench.change("button_write_page");
        bench.expect_result(QString("Successfully wrote page ") + c.range);
        bench.change("button_read_page");
        bench.expect_result(c.changed);
    }
    EXPECT_EQ(bench.device.requests("authenticate_mifare_classic_page").size(), 3);
}

TEST(NFCRFIDTab, NeverWritesAfterAKeyThatTheTagRefused) {
    NFCRFIDTab bench;
    bench.scan("Mifare Classic");
    bench.change("button_write_page");
    bench.expect_result("Error: Could not authenticate page 5");
    EXPECT_FALSE(bench.read->isEnabled());

    bench.device.callback("CALLBACK_STATE_CHANGED", {READY | AUTHENTICATE, true}); // by another program
    bench.scan("Mifare Classic");
    bench.set_key(0xff);
    bench.change("button_read_page");
    bench.expect_result("Page 5: 50 51 52 53 54 55 56 57 58 59 5A 5B 5C 5D 5E 5F");
    EXPECT_TRUE(bench.device.requests("write_page").empty());
    EXPECT_EQ(bench.device.requests("request_page").size(), 1);
}

TEST(NFCRFIDTab, ReportsThatNoTagOfTheSelectedTypeWasFound) {
    NFCRFIDTab bench;
    bench.scan("NFC Forum Type 2");
    bench.change("combo_tag_type", "NFC Forum Type 1");
    EXPECT_FALSE(bench.read->isEnabled());
    bench.device.callback("CALLBACK_STATE_CHANGED", {FAILED | REQUEST_TAG_ID, true});
    expect_shown(bench.tab, {"Could not find NFC Forum Type 1 tag"});

    bench.device.set("get_tag_id", {1, 9, {1, 2, 3}});
    bench.scan("NFC Forum Type 1");
    expect_shown(bench.tab, {"Found tag with unsupported ID length (9)"});
}

TEST(NFCRFIDTab, ShowsNoTagOfAnEarlierScan) {
    NFCRFIDTab bench;
    bench.device.misbehave({.delay = 100ms}, "get_tag_id");
    bench.change("button_scan_for_tag");
    EXPECT_TRUE(bench.next_request(bench.device, "get_tag_id"));
    bench.device.callback("CALLBACK_STATE_CHANGED", {FAILED | REQUEST_TAG_ID, true});
    bench.finish_calls();
    expect_shown(bench.tab, {"Could not find Mifare Classic tag"});
    EXPECT_FALSE(bench.read->isEnabled());
}

TEST(NFCRFIDTab, ShowsAPageWithTheNumberThatWasRead) {
    NFCRFIDTab bench;
    bench.scan("NFC Forum Type 1");
    bench.device.misbehave({.delay = 100ms}, "get_page");
    bench.change("button_read_page");
    EXPECT_TRUE(bench.next_request(bench.device, "get_page"));
    bench.change("spin_start_page", 7);
    bench.device.answer("request_page", [] {}); // the next page is never read
    bench.change("button_read_page");
    bench.expect_result("Page 5: 28 29 2A 2B 2C 2D 2E 2F\nPage 6: 30 31 32 33 34 35 36 37");
}

TEST(NFCTab, KeepsTheModeOfAModuleThatIsOn) {
    const struct {
        std::array<uint8_t, 3> firmware;
        int mode, state;
        QString shown_mode, status;
        std::vector<TabBench::Call> written;
    } cases[] = {
        {{2, 0, 6}, NFC::MODE_OFF, 128, "Simple", "Simple: Scanning", {{"set_mode", NFC::MODE_SIMPLE}}},
        {{2, 0, 5}, NFC::MODE_OFF, 128, "Reader", "Reader: Idle", {{"set_mode", NFC::MODE_READER}}},
        {{2, 0, 6}, NFC::MODE_CARDEMU, 130, "Card Emulation", "Card Emulator: Discover ready", {}},
        {{2, 0, 6}, NFC::MODE_P2P, 195, "P2P", "P2P: Transfer NDEF error", {}},
        {{2, 0, 6}, NFC::MODE_READER, 3, "Reader", "Reader: Authenticate MIFARE classic page", {}},
        {{2, 0, 6}, NFC::MODE_READER, 0, "Reader", "Reader: Initialization", {}},
        {{2, 0, 6}, NFC::MODE_READER, 8, "Reader", "Reader: Unknown state", {}},
        {{2, 0, 6}, NFC::MODE_SIMPLE, 0, "Simple", "Simple: Scanning", {}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.status.toStdString());
        TabBench bench;
        SimulatedDevice &device = bench.simulator.plug("nfc", "abc", {.firmware = c.firmware});
        device.set("get_mode", c.mode);
        for (const char *getter : {"cardemu_get_state", "p2p_get_state", "reader_get_state"})
            device.set(getter, {{"state", c.state}});
        PluginBase *tab = bench.open("abc");
        expect_shown(tab, {c.shown_mode, c.status});
        bench.finish_calls();
        EXPECT_EQ(bench.take_written(device), c.written);
    }
}

TEST(NFCTab, RetriesReadingTheMode) {
    TabBench bench;
    bench.simulator.plug("nfc", "abc").misbehave({.error_code = 3, .requests = 1}, "get_mode");
    expect_shown(bench.open("abc"), {"Simple", "Simple: Scanning"});
}

TEST(NFCTab, UnlocksThePanelAfterAMissedCallback) {
    for (const auto &[mode, panel, busy] :
         {std::tuple(NFC::MODE_READER, "widget_reader", 2), {NFC::MODE_CARDEMU, "widget_card_emulation", 2}}) {
        SCOPED_TRACE(panel);
        TabBench bench;
        SimulatedDevice &device = bench.simulator.plug("nfc", "abc");
        device.set("get_mode", mode);
        const std::string prefix = mode == NFC::MODE_READER ? "reader" : "cardemu";
        device.set(prefix + "_get_state", {{"state", 128}});
        PluginBase *tab = bench.open("abc");
        bench.finish_calls();
        device.callback(mode == NFC::MODE_READER ? "CALLBACK_READER_STATE_CHANGED" : "CALLBACK_CARDEMU_STATE_CHANGED",
                        {busy, false});
        const auto *controls = tab->findChild<QWidget *>(panel);
        EXPECT_TRUE(bench.wait_for([&] { return !controls->isEnabled(); }));
        tab->pause_plugin();
        tab->resume_plugin();
        EXPECT_TRUE(bench.wait_for([&] { return controls->isEnabled(); }));
    }
}

TEST(NFCTab, UnlocksThePanelIfTheModuleBecomesIdleWhileItsStateIsRead) {
    NFCTab bench(NFC::MODE_READER);
    bench.tab->stop_plugin();
    bench.device.set("reader_get_state", {{"state", 2}});
    bench.device.misbehave({.delay = 100ms, .requests = 1}, "reader_get_state");
    const size_t reads = bench.device.requests("reader_get_state").size();
    bench.tab->start_plugin();
    EXPECT_TRUE(bench.wait_for([&] { return bench.device.requests("reader_get_state").size() > reads; }));
    bench.device.set("reader_get_state", {{"state", 128}});
    bench.device.callback("CALLBACK_READER_STATE_CHANGED", {128, true});
    bench.finish_calls();
    EXPECT_TRUE(bench.panel()->isEnabled());
}

TEST(NFCTab, OpensWhileTheModuleReportsAllTheTime) {
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("nfc", "abc");
    device.set("get_mode", NFC::MODE_READER);
    device.misbehave({.delay = 100ms}, "reader_get_state");
    PluginBase *tab = bench.open("abc");
    const auto *mode = tab->findChild<QComboBox *>("combo_mode");
    for (int i = 0; i < 10 && mode->currentIndex() < 0; ++i) {
        device.callback("CALLBACK_READER_STATE_CHANGED", {2, false});
        QTest::qWait(50);
    }
    EXPECT_EQ(mode->currentText(), "Reader");
}

TEST(NFCTab, NeedsNewerFirmwareForSimpleMode) {
    NFCTab bench(NFC::MODE_READER, {.firmware = {2, 0, 5}});
    make_change(bench.tab, {"combo_mode", "Simple"});
    EXPECT_TRUE(bench.shows_status("Simple: FW >= 2.0.6 required"));
    EXPECT_TRUE(bench.tab->findChild<QTreeWidget *>()->isHidden());
    EXPECT_FALSE(bench.tab->findChild<QPushButton *>("button_initialize")->isEnabled());
    bench.finish_calls();
    EXPECT_TRUE(bench.take_written(bench.device).empty());
}

TEST(NFCTab, SendsItsRecordToEachReader) {
    NFCTab bench(NFC::MODE_CARDEMU);
    bench.change("button_start_discovery");
    const auto *message = bench.tabs.findChild<QMessageBox *>();
    ASSERT_TRUE(message);
    EXPECT_EQ(message->windowTitle(), "NFC Quorblet | Error");
    EXPECT_EQ(bench.take_message(), "Input is empty. Please provide text input.");
    bench.change("combo_record_type", "URI Record");
    bench.change("button_start_discovery");
    EXPECT_EQ(bench.take_message(), "Input is empty. Please provide URI.");
    bench.change("combo_uri_prefix", "https");
    bench.change("edit_uri", "a.example");
    bench.change("button_start_discovery");

    const json record = {0xd1, 1, 10, 'U', 4, 'a', '.', 'e', 'x', 'a', 'm', 'p', 'l', 'e'};
    for (int reader = 0; reader < 2; ++reader) {
        ASSERT_TRUE(bench.next_request(bench.device, "cardemu_start_discovery"));
        EXPECT_EQ(bench.device.get("cardemu_write_ndef"), record);
        EXPECT_EQ(bench.next_request(bench.device, "cardemu_start_transfer"), NFC::CARDEMU_TRANSFER_WRITE);
        EXPECT_EQ(bench.next_request(bench.device, "set_mode"), NFC::MODE_CARDEMU);
    }
    make_change(bench.tab, {"button_initialize"});
    EXPECT_TRUE(bench.shows_status("Card Emulator: Idle"));
    EXPECT_TRUE(bench.wait_for([&] { return bench.panel()->isEnabled(); }));
}

TEST(NFCTab, SendsMessagesToAnotherModule) {
    NFCTab bench(NFC::MODE_P2P);
    const QString refusal = "Quorblet not in correct state to start discovery.";
    bench.change("combo_operation", "Write");
    bench.change("button_start_discovery");
    EXPECT_EQ(bench.take_message(), "Input is empty. Please provide text input.");
    bench.change("edit_text_data", QString(246, QChar(0xfc)).toStdString()); // more than fits into a record
    bench.change("button_start_discovery");
    EXPECT_EQ(bench.take_message(), refusal);
    bench.finish_calls();
    EXPECT_TRUE(bench.take_written(bench.device).empty());

    bench.change("edit_text_data", "Hi");
    bench.device.misbehave({.error_code = 1}, "p2p_write_ndef_low_level");
    bench.change("button_start_discovery");
    EXPECT_EQ(bench.take_message(), refusal);
    EXPECT_TRUE(bench.device.requests("p2p_start_discovery").empty());

    bench.device.misbehave({});
    bench.change("button_start_discovery");
    EXPECT_EQ(bench.next_request(bench.device, "p2p_start_transfer"), NFC::P2P_TRANSFER_WRITE);
    EXPECT_EQ(bench.device.get("p2p_write_ndef"), json({0xd1, 1, 5, 'T', 2, 'e', 'n', 'H', 'i'}));
}

TEST(NFCTab, ReceivesMessagesUntilItIsStopped) {
    NFCTab bench(NFC::MODE_P2P);
    bench.device.set("p2p_read_ndef", {'a', '\'', 0x7f, 0});
    bench.change("button_start_discovery");
    const auto *received = bench.tab->findChild<QPlainTextEdit *>("edit_received_data");
    const QString message = R"(['a', ''', '\x7f', '\x00'])";
    EXPECT_TRUE(bench.wait_for([&] { return received->toPlainText() == message + "\n\n" + message; }))
        << received->toPlainText().toStdString();

    bench.device.answer("p2p_start_discovery", [] {});
    make_change(bench.tab, {"button_initialize"});
    EXPECT_TRUE(bench.shows_status("P2P: Idle"));
    bench.finish_calls();
    const size_t discoveries = bench.device.requests("p2p_start_discovery").size();
    bench.device.callback("CALLBACK_P2P_STATE_CHANGED", {NFC::P2P_STATE_TRANSFER_NDEF_ERROR, true});
    EXPECT_TRUE(bench.shows_status("P2P: Transfer NDEF error. Try again"));
    bench.finish_calls();
    EXPECT_EQ(bench.device.requests("p2p_start_discovery").size(), discoveries + 1);
}

TEST(NFCTab, ReadsAndWritesPagesOfEachType) {
    NFCTab bench(NFC::MODE_READER);
    const struct {
        const char *type, *name, *id, *read;
    } cases[] = {
        {"NFC Forum Type 1", "Type 1", "10 21 32 43 54 65 76", "Page 5: 0x28 0x29 0x2a 0x2b 0x2c 0x2d 0x2e 0x2f"},
        {"NFC Forum Type 2", "Type 2", "04 62 0C DA 3E 49 80", "Page 5: 0x14 0x15 0x16 0x17"},
        {"NFC Forum Type 3", "Type 3", "01 14 8B 01 36 19 52 C7",
         "Page 5: 0x50 0x51 0x52 0x53 0x54 0x55 0x56 0x57 0x58 0x59 0x5a 0x5b 0x5c 0x5d 0x5e 0x5f"},
        {"Mifare Classic", "Mifare Classic", "04 1F A2 0B",
         "Page 5: 0x50 0x51 0x52 0x53 0x54 0x55 0x56 0x57 0x58 0x59 0x5a 0x5b 0x5c 0x5d 0x5e 0x5f"},
    };
    for (int i = 0; i < 6; ++i)
        bench.change("spin_key_byte_" + std::to_string(i), 0xff);
    for (const auto &c : cases) {
        SCOPED_TRACE(c.type);
        bench.scan_for(c.type);
        expect_shown(bench.tab,
                     {QString("Found %1 tag with ID <font color=\"green\"><b>%2</b></font>").arg(c.name, c.id)});
        bench.change("button_read");
        bench.expect_result(c.read);
        bench.change("spin_byte_0", 1);
        bench.change("button_write");
        EXPECT_TRUE(bench.shows_status("Reader: Write page ready"));
        bench.change("button_read");
        bench.expect_result(QString(c.read).replace(8, 4, "0x1"));
    }
}

TEST(NFCTab, ReadsAndWritesTheFilesOfType4) {
    NFCTab bench(NFC::MODE_READER);
    bench.scan_for("NFC Forum Type 4");
    auto *values = bench.tab->findChild<QPlainTextEdit *>("edit_values");
    bench.change("button_write");
    EXPECT_EQ(bench.take_message(), "Input is empty. Please provide a comma seperated list of hexadecimal numbers.");
    for (const char *text : {"1G", "1,100", "1,"}) {
        values->setPlainText(text);
        bench.change("button_write");
        EXPECT_EQ(bench.take_message(),
                  "Invalid input. Please verify that the input is a comma seperated list of hexadecimal numbers.");
    }
    EXPECT_TRUE(bench.device.requests("reader_write_page_low_level").empty());

    bench.change("combo_file_type", "NFC Data Exchange Format (NDEF)");
    values->setPlainText("0x1F, 2a,ff");
    bench.change("button_write");
    EXPECT_EQ(bench.device.wait_for_request("reader_write_page_low_level").values["page"], 4);
    EXPECT_TRUE(bench.next_request(bench.device, "reader_get_tag_id_low_level")); // the tab selects the tag again
    EXPECT_TRUE(bench.wait_for([&] { return bench.knows_tag(); }));
    bench.change("spin_length", 4);
    bench.change("button_read");
    bench.expect_result("0x1f, 0x2a, 0xff, 0x3");
}

TEST(NFCTab, ForgetsATagOfAnotherType) {
    NFCTab bench(NFC::MODE_READER);
    bench.scan_for("Mifare Classic");
    bench.take_written(bench.device);
    bench.choose_tag_type("NFC Forum Type 1");
    EXPECT_EQ(bench.take_written(bench.device), std::vector<TabBench::Call>({{"set_mode", NFC::MODE_READER}}));
    EXPECT_FALSE(bench.knows_tag());

    const auto *tag = bench.tab->findChild<QLabel *>("label_tag");
    for (const auto &[type, text] : {std::pair(2, ""), std::pair(5, "Found tag with unsupported ID")}) {
        bench.device.set("reader_get_tag_id_low_level", {type, 1, {1}});
        bench.change("button_scan_for_tag");
        EXPECT_TRUE(bench.next_request(bench.device, "reader_get_tag_id_low_level"));
        bench.finish_calls();
        EXPECT_EQ(tag->text(), text);
        EXPECT_FALSE(bench.knows_tag());
    }
}

TEST(NFCTab, DropsPendingAnswersWhenTheTagIsForgotten) {
    NFCTab bench(NFC::MODE_READER);
    const auto report = [&](int state) { bench.device.callback("CALLBACK_READER_STATE_CHANGED", {state, true}); };
    const std::function<void()> causes[] = {
        [&] { report(NFC::READER_STATE_REQUEST_TAG_ID); },
        [&] { report(NFC::READER_STATE_INITIALIZATION); },
        [&] { make_change(bench.tab, {"button_initialize"}); },
        [&] {
            bench.change("combo_tag_type", "NFC Forum Type 1");
            bench.change("combo_tag_type", "Mifare Classic");
        },
    };
    for (const auto &[state, read] : {std::pair(NFC::READER_STATE_REQUEST_TAG_ID_READY, "reader_get_tag_id_low_level"),
                                      std::pair(NFC::READER_STATE_REQUEST_PAGE_READY, "reader_read_page_low_level")}) {
        for (const auto &forget : causes) {
            SCOPED_TRACE(std::string(read) + ' ' + std::to_string(&forget - causes));
            bench.device.misbehave({.delay = 100ms}, read);
            report(state);
            EXPECT_TRUE(bench.next_request(bench.device, read));
            forget();
            bench.finish_calls();
            EXPECT_EQ(bench.tab->findChild<QLabel *>("label_tag")->text(), "");
            EXPECT_EQ(bench.tab->findChild<QTextEdit *>("edit_result")->toPlainText(), "");
            EXPECT_FALSE(bench.knows_tag());
        }
    }
}

TEST(NFCTab, ShowsAPageWithTheNumberThatWasRead) {
    NFCTab bench(NFC::MODE_READER);
    bench.scan_for("NFC Forum Type 2");
    bench.device.misbehave({.delay = 100ms}, "reader_read_page_low_level");
    bench.change("button_read");
    EXPECT_TRUE(bench.next_request(bench.device, "reader_read_page_low_level"));
    make_change(bench.tab->findChild<QWidget *>("group_read"), {"spin_start_page", 6});
    bench.device.answer("reader_request_page", [] {}); // the next page is never read
    bench.change("button_read");
    bench.expect_result("Page 5: 0x14 0x15 0x16 0x17");
    bench.change("button_write");
    EXPECT_EQ(bench.device.wait_for_request("reader_write_page_low_level").values["page"], 5);
}

TEST(NFCTab, WritesNothingAfterAKeyThatTheTagRefused) {
    NFCTab bench(NFC::MODE_READER);
    bench.scan_for("Mifare Classic");
    bench.change("button_write");
    EXPECT_TRUE(bench.shows_status("Reader: Authenticate MIFARE classic page error"));
    bench.device.callback("CALLBACK_READER_STATE_CHANGED", {READY | AUTHENTICATE, true}); // by another program
    EXPECT_TRUE(bench.shows_status("Reader: Authenticate MIFARE classic page ready"));
    bench.finish_calls();
    EXPECT_TRUE(bench.device.requests("reader_write_page_low_level").empty());
}

TEST(NFCTab, ShowsPagesThatAreShorterThanExpected) {
    NFCTab bench(NFC::MODE_READER);
    bench.change("spin_byte_2", 7);
    bench.device.set("reader_read_page", {1, 2});
    bench.device.callback("CALLBACK_READER_STATE_CHANGED", {NFC::READER_STATE_REQUEST_PAGE_READY, true});
    bench.expect_result("Page 5: 0x1 0x2");
    EXPECT_EQ(bench.tab->findChild<QSpinBox *>("spin_byte_2")->value(), 7);
}

TEST(NFCTab, ListsTheTagsOfSimpleMode) {
    NFCTab bench(NFC::MODE_SIMPLE);
    auto *tree = bench.tab->findChild<QTreeWidget *>("tree_tags");
    const auto rows = [tree] {
        QStringList rows;
        for (int row = 0; row < tree->topLevelItemCount(); ++row) {
            QStringList texts;
            for (int column = 0; column < tree->columnCount(); ++column)
                texts += tree->topLevelItem(row)->text(column);
            rows += texts.join('|');
        }
        return rows;
    };
    EXPECT_TRUE(bench.wait_for([&] { return rows().size() == 5; }));
    tree->setCurrentItem(tree->topLevelItem(1));

    bench.device.answer("simple_get_tag_id_low_level", [](int index) -> json {
        if (index == 1)
            throw Refusal{1};
        return {index, index == 3 ? 0 : 2, {0x0a, index}, 2999};
    });
    const QStringList expected = {"1|Mifare Classic|0A 00|2", "-|-|-|-", "3|NFC Forum Type 2|0A 02|2"};
    EXPECT_TRUE(bench.wait_for([&] { return rows() == expected; })) << rows().join('\n').toStdString();
    EXPECT_EQ(tree->currentItem(), tree->topLevelItem(1));
}
