#include <QPlainTextEdit>

#include "tab_cases.h"

namespace {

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

TEST(NFCRFIDTab, SaysWhenThereIsNoTagOfTheChosenType) {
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
