#include <QPlainTextEdit>

#include "tests/plugin_system/tab_cases.h"
#include "widgets/hexedit_widget.h"
#include "widgets/serial_console.h"

namespace {

const QString TTL_NOTE =
    "NOTE: Baudrate above 250k is supported only on the TTL interface and not on the RS232 interface.";

json rs232_configuration(int baudrate, int hardware_flowcontrol, int software_flowcontrol) {
    return {{"baudrate", baudrate},
            {"parity", 4},
            {"stopbits", 2},
            {"wordlength", 7},
            {"hardware_flowcontrol", hardware_flowcontrol},
            {"software_flowcontrol", software_flowcontrol}};
}

json rs485_configuration(int baudrate, int parity) {
    return {{"baudrate", baudrate}, {"parity", parity}, {"stopbits", 2}, {"wordlength", 7}, {"duplex", 1}};
}

const TabCase CASES[] = {
    {"rs232",
     {{"get_configuration", rs232_configuration(5, 0, 1)}},
     {"9600 baud", "Forced Parity 0", "2", "7", "Software (XON/XOFF)", "Framing Error:"},
     {{"enable_read_callback", nullptr}},
     {{"combo_flow_control", "Hardware (RTS/CTS)"},
      {"combo_baudrate", "230400 baud"},
      {"button_save_configuration", nullptr, {{"set_configuration", rs232_configuration(12, 1, 0)}}},
      {"combo_flow_control", "Off"},
      {"button_save_configuration", nullptr, {{"set_configuration", rs232_configuration(12, 0, 0)}}}}},
    {"rs232_v2",
     {{"get_configuration", {1'200'000, 2, 2, 7, 1}}},
     {"1200000", "Even", "2", "7", "Software (XON/XOFF)", "Stream Error:", TTL_NOTE},
     {{"enable_read_callback", nullptr}},
     {{"spin_baudrate", 100},
      {"combo_flow_control",
       "Hardware (RTS/CTS)",
       {},
       {"NOTE: Hardware flow control (RTS/CTS) is applicable only for the the RS232 interface."}},
      {"button_save_configuration",
       nullptr,
       {{"set_configuration",
         {{"baudrate", 100}, {"parity", 2}, {"stopbits", 2}, {"wordlength", 7}, {"flowcontrol", 2}}}}}}},
    {"rs485",
     {{"get_rs485_configuration", {9600, 2, 2, 7, 1}},
      {"get_modbus_configuration", {17, 60'000}},
      {"get_communication_led_config", 2},
      {"get_error_led_config", 3}},
     {"RS485", "9600", "Even", "2", "7", "Full-Duplex", "Overrun Error Count:", "Input:"},
     {{"enable_read_callback", nullptr}, {"set_communication_led_config", 2}, {"set_error_led_config", 3}},
     {{"spin_baudrate", 2'997'070},
      {"button_save_configuration",
       nullptr,
       {{"set_rs485_configuration", rs485_configuration(2'997'070, 2)}, {"set_mode", 0}}},
      {"combo_mode", "Modbus Slave RTU", {}, {"17", "Slave Device Failure:"}},
      {"spin_slave_address", 247},
      {"combo_parity", "Odd"},
      {"button_save_configuration",
       nullptr,
       {{"set_rs485_configuration", rs485_configuration(2'997'070, 1)},
        {"set_mode", 2},
        {"set_modbus_configuration", {{"slave_address", 247}, {"master_request_timeout", 60'000}}}}}}},
};

struct SerialTab : TabBench {
    explicit SerialTab(const std::string &kind, const Placement &placement = {})
        : device(simulator.plug(kind, "abc", placement)), write(kind == "rs232" ? "write" : "write_low_level") {}

    void open() {
        tab = TabBench::open("abc");
        input = tab->findChild<QComboBox *>("combo_input");
        text = tab->findChild<QPlainTextEdit *>("text_received");
        finish_calls();
    }

    void enter(const QString &line) {
        input->lineEdit()->selectAll();
        input->lineEdit()->insert(line);
        QTest::keyClick(input, Qt::Key_Return);
    }

    bool shows(const QString &expected) {
        return wait_for([&] { return text->toPlainText() == expected; });
    }

    bool shows_error(const QString &counter, const QString &expected) {
        const auto *label = tab->findChild<QLabel *>("label_" + counter);
        return wait_for([&] { return label->text() == expected; });
    }

    SimulatedDevice &device;
    const std::string write; // name of the device's write function
    PluginBase *tab = nullptr;
    QComboBox *input = nullptr;
    QPlainTextEdit *text = nullptr;
};

const auto kind_name = [](const testing::TestParamInfo<const char *> &info) { return std::string(info.param); };

class SerialTabs : public testing::TestWithParam<const char *> {};
class RS232Tabs : public SerialTabs {};

} // namespace

INSTANTIATE_TEST_SUITE_P(Serial, TabCases, testing::ValuesIn(CASES), tab_case_name);
INSTANTIATE_TEST_SUITE_P(Serial, SerialTabs, testing::Values("rs232", "rs232_v2", "rs485"), kind_name);
INSTANTIATE_TEST_SUITE_P(Serial, RS232Tabs, testing::Values("rs232", "rs232_v2"), kind_name);

TEST(SerialConsole, ShowsOneBreakAfterEachLine) {
    const struct {
        std::vector<QByteArray> received;
        QString shown;
    } cases[] = {
        {{"a\r", "\nb"}, "a\nb"},
        {{"a\r", "\rb"}, "a\n\nb"},
        {{"a\r", "\n", "\r\nb"}, "a\n\nb"},
        {{"a\n\rb\r\nc\rd\n\ne"}, "a\nb\nc\nd\n\ne"},
        {{QByteArray("\0\x1f ~\x7f\xe4", 6)}, ".. ~.."},
        {{"<b>", "", "&amp;"}, "<b>&amp;"},
    };
    for (const auto &[received, shown] : cases) {
        SerialConsole console({10, 10});
        for (const QByteArray &chunk : received)
            console.append(chunk);
        const auto *text = console.findChild<QPlainTextEdit *>();
        EXPECT_TRUE(TabBench::wait_for([&] { return text->toPlainText() == shown; }))
            << text->toPlainText().toStdString();
        EXPECT_EQ(console.findChild<QHexeditWidget *>()->allBytes(),
                  std::accumulate(received.begin(), received.end(), QByteArray()));
    }
}

TEST(SerialConsole, BreaksALineWithoutAnEnd) {
    SerialConsole console({10, 10});
    const auto *text = console.findChild<QPlainTextEdit *>();
    const QString line(10'000, 'x');
    console.append(line.toLatin1());
    ASSERT_TRUE(TabBench::wait_for([&] { return text->toPlainText() == line; }));
    console.append("y");
    EXPECT_TRUE(TabBench::wait_for([&] { return text->toPlainText() == line + "\ny"; }));
}

TEST(SerialConsole, ForgetsTheOldestOfManyLongLines) {
    SerialConsole console({10, 10});
    const auto *text = console.findChild<QPlainTextEdit *>();
    const QByteArray line(9'999, 'x');
    for (const char *last : {"first", "second"}) {
        console.append((line + '\n').repeated(600) + last);
        ASSERT_TRUE(TabBench::wait_for([&] { return text->document()->lastBlock().text() == last; }));
    }
    EXPECT_LE(text->document()->characterCount(), 10'000'000);
    EXPECT_GT(text->document()->characterCount(), 9'900'000);
    EXPECT_EQ(text->document()->firstBlock().text(), line);
}

TEST_P(RS232Tabs, SendTheInputAndShowTheReceivedData) {
    SerialTab bench(GetParam());
    bench.open();
    bench.enter("at");
    EXPECT_TRUE(bench.input->currentText().isEmpty());
    bench.enter("AT"); // must not be completed to "at" from the history
    EXPECT_TRUE(bench.shows("at\nAT\n"));

    make_change(bench.tab, {"combo_line_ending", "Hex:"});
    make_change(bench.tab, {"edit_line_ending", "7"});
    bench.enter("ü");
    EXPECT_TRUE(bench.shows("at\nAT\n..."));
    make_change(bench.tab, {"combo_show_text_as", "Hex"});
    const auto *hex_view = bench.tab->findChild<QHexeditWidget *>();
    EXPECT_TRUE(hex_view->isVisible() && !bench.text->isVisible());
    EXPECT_EQ(hex_view->allBytes(), "at\r\nAT\r\n\xc3\xbc\x07");

    make_change(bench.tab, {"button_clear_text"});
    EXPECT_TRUE(hex_view->allBytes().isEmpty() && bench.text->toPlainText().isEmpty());
}

TEST_P(SerialTabs, ContinueAfterAPartialWrite) {
    SerialTab bench(GetParam());
    bench.device.set(bench.write, 20);
    bench.open();
    const QString line = "abcdefghijklmnopqrstuvw";
    bench.enter(line);
    EXPECT_TRUE(bench.shows(line + '\n'));
    const std::vector<Request> requests = bench.device.requests(bench.write);
    ASSERT_EQ(requests.size(), 2);
    const json rest = std::string("uvw\r\n") + std::string(55, '\0');
    EXPECT_THAT(requests[1].values,
                testing::AnyOf(json{{"message", rest}, {"length", 5}},
                               json{{"message_length", 5}, {"message_chunk_offset", 0}, {"message_chunk_data", rest}}));
}

TEST_P(SerialTabs, GiveUpWhenTheModuleAcceptsNoData) {
    SerialTab bench(GetParam());
    bench.device.set(bench.write, 0);
    bench.open();
    bench.enter("hello");
    EXPECT_EQ(bench.take_message(), "Could not write line. Made no progress after 100 attempts.");
    EXPECT_EQ(bench.device.requests(bench.write).size(), 100);
    EXPECT_EQ(bench.input->currentText(), "hello");
}

TEST_P(SerialTabs, RestoreTheReadCallback) {
    for (const bool enabled : {false, true}) {
        SerialTab bench(GetParam());
        bench.device.set("is_read_callback_enabled", enabled);
        bench.open();
        EXPECT_EQ(bench.device.get("is_read_callback_enabled"), true);
        bench.tab->stop_plugin();
        bench.finish_calls();
        EXPECT_EQ(bench.device.get("is_read_callback_enabled"), enabled);

        bench.tab->start_plugin(); // the tab is left before the module has answered
        bench.tab->stop_plugin();
        bench.finish_calls();
        EXPECT_EQ(bench.device.get("is_read_callback_enabled"), enabled);
    }
}

TEST_P(SerialTabs, RetryEnablingTheReadCallback) {
    SerialTab bench(GetParam());
    bench.device.set("is_read_callback_enabled", false);
    bench.device.misbehave({.error_code = 3, .requests = 1}, "is_read_callback_enabled");
    bench.open();
    EXPECT_TRUE(bench.wait_for([&] { return bench.device.get("is_read_callback_enabled") == true; }));
}

TEST(RS232Tab, RefusesLinesThatDoNotFitIntoACall) {
    SerialTab bench("rs232");
    bench.open();
    const QString ascii(58, 'x');
    bench.enter(ascii + "more");
    EXPECT_TRUE(bench.shows(ascii + '\n'));
    EXPECT_EQ(bench.device.requests("write").size(), 1);

    const QString umlauts(30, QChar(0xfc));
    bench.enter(umlauts);
    EXPECT_EQ(bench.take_message(), "Input length was too long. Maybe you tried to send to many non-ASCII characters?\n"
                                    "(Got 62 bytes, but only 60 are allowed)");
    EXPECT_EQ(bench.input->currentText(), umlauts);
    bench.finish_calls();
    EXPECT_EQ(bench.device.requests("write").size(), 1);
}

TEST(RS232Tab, CountsEachErrorAndTruncatesMessagesOfInvalidLength) {
    SerialTab bench("rs232");
    bench.open();
    bench.device.callback("CALLBACK_ERROR", 1 | 4);
    bench.device.callback("CALLBACK_ERROR", 4);
    EXPECT_TRUE(bench.shows_error("framing_error", "2"));
    EXPECT_TRUE(bench.shows_error("overrun_error", "1"));
    EXPECT_TRUE(bench.shows_error("parity_error", "0"));

    bench.device.callback("CALLBACK_READ", {std::string(60, 'x'), 255});
    EXPECT_TRUE(bench.shows(QString(60, 'x')));
}

TEST(RS232Tab, HasNoErrorCountersForOldFirmware) {
    SerialTab bench("rs232", {.firmware = {2, 0, 0}});
    bench.open();
    EXPECT_EQ(bench.tab->findChild<QLabel *>("label_framing_error"), nullptr);
}

TEST(RS232Tab, KeepsTheSelectedFlowControlWhenTheModuleUsesBoth) {
    SerialTab bench("rs232");
    bench.device.set("get_configuration", rs232_configuration(3, 1, 0));
    bench.open();
    bench.tab->stop_plugin();
    bench.device.set("get_configuration", rs232_configuration(4, 1, 1));
    bench.tab->start_plugin();
    expect_shown(bench.tab, {"4800 baud", "Hardware (RTS/CTS)"});
}

TEST(RS232V2Tab, CountsBrokenStreams) {
    SerialTab bench("rs232_v2");
    bench.open();
    const std::string chunk(60, 'x');
    for (int stream = 0; stream < 2; ++stream) {
        bench.device.callback("CALLBACK_READ_LOW_LEVEL", {180, 0, chunk});
        bench.device.callback("CALLBACK_READ_LOW_LEVEL", {180, 120, chunk}); // the chunk between them is lost
    }
    bench.device.callback("CALLBACK_READ", "after it");
    EXPECT_TRUE(bench.shows("after it"));
    EXPECT_TRUE(bench.shows_error("stream_error", "2"));
    bench.device.callback("CALLBACK_ERROR_COUNT", {70'000, 3});
    EXPECT_TRUE(bench.shows_error("overrun_error", "70000"));
    EXPECT_TRUE(bench.shows_error("parity_error", "3"));
}

TEST(RS232V2Tab, NotesBaudratesThatOnlyOneInterfaceSupports) {
    SerialTab bench("rs232_v2");
    bench.device.set("get_configuration", {{"baudrate", 250'000}});
    bench.open();
    const auto labels = bench.tab->findChildren<QLabel *>();
    const auto *note = *std::ranges::find_if(labels, [](const QLabel *label) { return label->text() == TTL_NOTE; });
    EXPECT_TRUE(note->isHidden());
    make_change(bench.tab, {"spin_baudrate", 250'001});
    EXPECT_FALSE(note->isHidden());
}

TEST(RS485Tab, SendsTextOrBytesAndKeepsEachLineOnceInItsHistory) {
    SerialTab bench("rs485");
    bench.open();
    const auto history = [&] {
        QStringList lines;
        for (int i = 0; i < bench.input->count(); ++i)
            lines += bench.input->itemText(i);
        return lines;
    };
    bench.enter("at");
    EXPECT_TRUE(bench.shows("at\n"));
    bench.finish_calls();
    bench.input->setEditText("ok");
    make_change(bench.tab, {"button_write_line"});
    make_change(bench.tab, {"button_write_line"});
    EXPECT_TRUE(bench.shows("at\nok\nok\n"));
    bench.finish_calls();
    EXPECT_EQ(history(), QStringList({"", "at", "ok"}));
    EXPECT_EQ(bench.input->currentText(), "ok");
    bench.enter("at");
    bench.finish_calls();
    EXPECT_EQ(bench.input->currentText(), "at"); // the button sends it again

    make_change(bench.tab, {"button_clear_history"});
    make_change(bench.tab, {"combo_encoding", "Raw (Hex Bytes)"});
    EXPECT_EQ(history(), QStringList());
    bench.enter("xyz 00 7f a"); // not hexadecimal, so the field stays empty
    bench.enter("00 7f a");
    const auto *hex_view = bench.tab->findChild<QHexeditWidget *>();
    EXPECT_TRUE(TabBench::wait_for([&] { return hex_view->allBytes() == QByteArray("\0\x7f\x0a", 3); }));
    EXPECT_TRUE(hex_view->isVisible() && !bench.text->isVisible());
    bench.finish_calls();
    EXPECT_EQ(history(), QStringList({"00 7F 0A"}));
}

TEST(RS485Tab, LetsTheUserTypeTheNextLineWhileOneIsSent) {
    SerialTab bench("rs485");
    bench.open();
    make_change(bench.tab, {"combo_encoding", "Raw (Hex Bytes)"}); // empties the history
    bench.device.misbehave({.delay = 100ms}, bench.write);
    bench.enter("01");
    bench.input->setEditText("02 0");
    bench.finish_calls();
    EXPECT_EQ(bench.input->currentText(), "02 0");
}

TEST(RS485Tab, ReceivesTheDataOfOtherModulesOnTheBus) {
    SerialTab bench("rs485");
    bench.simulator.plug("rs485", "abd");
    auto *other = bench.TabBench::open("abd")->findChild<QPlainTextEdit *>("text_received");
    bench.open();
    bench.enter("hello");
    EXPECT_TRUE(TabBench::wait_for([&] { return other->toPlainText() == "hello\n"; }));
    EXPECT_EQ(bench.text->toPlainText(), "");
}

TEST(RS485Tab, WritesLinesOnlyWhileTheModuleIsInRS485Mode) {
    SerialTab bench("rs485");
    bench.device.set("get_mode", 1);
    bench.open();
    make_change(bench.tab, {"combo_mode", "RS485"}); // not saved
    bench.enter("hello");
    EXPECT_EQ(bench.take_message(), "The Quorblet needs to be in RS485 mode to perform this operation");
    EXPECT_EQ(bench.device.requests(bench.write).size(), 0);

    make_change(bench.tab, {"button_save_configuration"});
    bench.finish_calls();
    make_change(bench.tab, {"button_write_line"});
    EXPECT_TRUE(bench.shows("hello\n"));
}

TEST(RS485Tab, CanSaveAgainAfterAFailure) {
    SerialTab bench("rs485");
    bench.open();
    auto *save = bench.tab->findChild<QPushButton *>("button_save_configuration");
    make_change(bench.tab, {"combo_mode", "Modbus Master RTU"});
    bench.device.misbehave({.error_code = 3}, "get_mode");
    save->click();
    EXPECT_FALSE(save->isEnabled());
    EXPECT_EQ(bench.take_message(), "Could not set mode.");
    EXPECT_TRUE(TabBench::wait_for([&] { return save->isEnabled(); }));
}

TEST(RS485Tab, ReadsTheConfigurationBackAfterSaving) {
    SerialTab bench("rs485");
    bench.device.set("get_modbus_configuration", {17, 1'000});
    bench.device.set("get_mode", 2);
    bench.open();
    make_change(bench.tab, {"spin_slave_address", 250}); // a reserved address
    make_change(bench.tab, {"button_save_configuration"});
    expect_shown(bench.tab, {"17"});
}

TEST(RS485Tab, ShowsOnlyReceivedTextUntilTheModeIsKnown) {
    SerialTab bench("rs485");
    bench.device.misbehave({.error_code = 3}, "get_mode");
    bench.open();
    expect_shown(bench.tab, {"Querying...", "Stream Error Count:"});
    EXPECT_FALSE(bench.input->isVisible());
    EXPECT_FALSE(bench.tab->findChild<QLabel *>("label_checksum_errors")->isVisible());
    bench.device.callback("CALLBACK_READ", "early");
    EXPECT_TRUE(bench.shows("early"));
    EXPECT_TRUE(bench.text->isVisible());

    bench.device.misbehave({});
    EXPECT_TRUE(TabBench::wait_for([&] { return bench.input->isVisible(); }));
    EXPECT_EQ(bench.tab->findChild<QComboBox *>("combo_mode")->count(), 3);
}

TEST(RS485Tab, ShowsTheErrorCountsOfTheModule) {
    SerialTab bench("rs485");
    bench.device.set("get_error_count", {70'000, 3});
    bench.device.set("get_modbus_common_error_count", {1, 2, 3, 4, 5, 6, 7});
    bench.open();
    EXPECT_TRUE(bench.shows_error("overrun_error_count", "70000"));
    EXPECT_TRUE(bench.shows_error("parity_error_count", "3"));
    EXPECT_TRUE(bench.shows_error("timeouts", "1"));
    EXPECT_TRUE(bench.shows_error("slave_device_failure", "7"));
}
