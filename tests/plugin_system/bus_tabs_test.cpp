#include <future>

#include <QFileDialog>
#include <QScrollBar>
#include <QTableWidget>
#include <QTemporaryDir>
#include <QTreeWidget>

#include "plugin_system/plugins/can/frame_history.h"
#include "tests/plugin_system/tab_cases.h"
#include "tests/support/file_size_limit.h"
#include "tests/support/print_qt.h"

namespace {

json can_filter(int mode, uint32_t mask, uint32_t filter1, uint32_t filter2) {
    return {{"mode", mode}, {"mask", mask}, {"filter1", filter1}, {"filter2", filter2}};
}

json can_v2_transceiver(int baud_rate, int sample_point, int mode) {
    return {{"baud_rate", baud_rate}, {"sample_point", sample_point}, {"transceiver_mode", mode}};
}

const TabCase CASES[] = {
    {"can",
     {{"get_configuration", {7, 2, -1}},
      {"get_error_log", {128, 0, true, 70'000, 5, 6}},
      {"get_read_filter", {3, 0x7ff, 0x1fff'ffff, 0x155 | 0x0a << 11 | 0x0b << 19}}},
     {"1000 kbit/s", "Read Only", "-1", "128", "Disabled by Error", "70000", "5", "6", "Match Standard and Data", "0B",
      "0A", "01 55"},
     {{"enable_frame_read_callback", nullptr}},
     {{"combo_baud_rate", "20 kbit/s"},
      {"spin_write_timeout", 250},
      {"button_save_configuration",
       nullptr,
       {{"set_configuration", {{"baud_rate", 1}, {"transceiver_mode", 2}, {"write_timeout", 250}}}}},
      {"spin_mask_data_1", 0xff},
      {"button_save_read_filter",
       nullptr,
       {{"set_read_filter", can_filter(3, 0x7ff | 0xff << 19, 0x7ffffff, 0x155 | 0x0a << 11 | 0x0b << 19)}}},
      {"combo_filter_mode", "Match Extended"},
      {"button_save_read_filter",
       nullptr,
       {{"set_read_filter", can_filter(4, 0x7ff, 0x1fff'ffff, 0x155 | 0x0a << 11 | 0x0b << 19)}}},
      {"combo_filter_mode", "Match Standard"},
      {"button_save_read_filter", nullptr, {{"set_read_filter", can_filter(2, 0x7ff, 0x7ff, 0x155)}}},
      {"combo_filter_mode", "Accept All"},
      {"button_save_read_filter", nullptr, {{"set_read_filter", can_filter(1, 0, 0, 0)}}}}},
    {"can_v2",
     {{"get_transceiver_configuration", {500'000, 875, 1}},
      {"get_error_log_low_level", {1, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 3, json{false, true, false}, 21}},
      {"get_error_led_config", 4}},
     {"500000", "87.5", "Loopback", "Passive", "11", "12", "13", "14", "15", "16", "17", "18", "19", "20 [010]", "21",
      "16,-8"},
     {{"set_frame_read_callback_configuration", true},
      {"set_communication_led_config", 3},
      {"set_error_led_config", 4}},
     {{"spin_sample_point", 66.6},
      {"button_save_transceiver_configuration",
       nullptr,
       {{"set_transceiver_configuration", can_v2_transceiver(500'000, 666, 1)}}},
      {"button_reset_transceiver_configuration"},
      {"button_save_transceiver_configuration",
       nullptr,
       {{"set_transceiver_configuration", can_v2_transceiver(125'000, 625, 0)}}}}},
};

struct DMXTab : TabBench {
    // Stops the simulated frames. The tests start their own.
    DMXTab() { device.cancel("frame"); }

    void open() {
        tab = TabBench::open("abc");
        finish_calls();
    }
    // Opens the tab, but returns while it reads the module's frame.
    std::vector<int> begin_first_read() {
        std::vector<int> frame(512);
        frame[0] = 255;
        device.set("read_frame", frame);
        device.misbehave({.delay = 50ms}, "read_frame_low_level");
        tab = TabBench::open("abc");
        EXPECT_TRUE(wait_for([&] { return !device.requests("read_frame_low_level").empty(); }));
        return frame;
    }
    void begin_frame() {
        device.callback("CALLBACK_FRAME_STARTED");
        hear_callbacks();
        finish_calls();
    }
    size_t count_written() { return device.requests("write_frame_low_level").size(); } // chunks
    QSpinBox *channel(int number) { return tab->findChild<QSpinBox *>(QString("spin_channel_%1").arg(number)); }

    SimulatedDevice &device = simulator.plug("dmx", "abc");
    PluginBase *tab = nullptr;
};

constexpr size_t CHUNKS = 9; // per frame

// The tab of a CAN module without simulated traffic.
struct CANTab : TabBench {
    explicit CANTab(const std::string &kind) : device(simulator.plug(kind, "abc")) { device.cancel("traffic"); }

    void open() {
        tab = TabBench::open("abc");
        history = tab->findChild<QTableView *>();
        finish_calls();
    }

    // Waits until the history has count rows, and returns the ten newest ones.
    QStringList wait_for_rows(int count) {
        const QAbstractItemModel &model = *history->model();
        wait_for([&] { return model.rowCount() == count; });
        QStringList rows;
        for (int row = std::max(0, model.rowCount() - 10); row < model.rowCount(); ++row) {
            QStringList cells;
            for (int column = 0; column < model.columnCount(); ++column)
                cells += model.index(row, column).data().toString();
            rows += cells.join(" | ");
        }
        return rows;
    }

    // Saves the history to path, using the file dialog.
    void save_history(const QString &path, const std::function<void()> &while_choosing = [] {}) {
        QTimer::singleShot(0, &tabs, [&] {
            auto *dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
            proposed_path = dialog->selectedFiles().value(0);
            dialog->setOption(QFileDialog::DontConfirmOverwrite);
            dialog->selectFile(path);
            while_choosing();
            static_cast<QDialog *>(dialog)->accept();
        });
        const QPointer<QPushButton> save = tab->findChild<QPushButton *>("button_save_history");
        save->click();
        wait_for([&] { return !save || save->isEnabled(); });
    }

    SimulatedDevice &device;
    PluginBase *tab = nullptr;
    QTableView *history = nullptr;
    QString proposed_path;
};

QByteArray read_file(const QString &path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : "no file";
}

QStringList items_of(const QComboBox *combo) {
    QStringList items;
    for (int i = 0; i < combo->count(); ++i)
        items += combo->itemText(i);
    return items;
}

struct OneWireTab : TabBench {
    // Clicks the button and returns the new rows of the log, newest first.
    QStringList click(const char *button) {
        const int before = log->topLevelItemCount();
        make_change(tab, {button});
        wait_for([&] { return log->topLevelItemCount() > before; });
        QStringList rows;
        for (int i = 0; i < log->topLevelItemCount() - before; ++i) {
            const QTreeWidgetItem *row = log->topLevelItem(i);
            rows += QStringList{row->text(1), row->text(2), row->text(3)}.join(" | ");
        }
        return rows;
    }

    SimulatedDevice &device = simulator.plug("one_wire", "abc");
    PluginBase *const tab = open("abc");
    const QTreeWidget *const log = tab->findChild<QTreeWidget *>();
    const QComboBox *const targets = tab->findChild<QComboBox *>("combo_write_comand");
};

} // namespace

TEST(OneWireTab, LogsEachOperationWithItsStatus) {
    OneWireTab bench;
    EXPECT_EQ(bench.click("button_reset_bus"), QStringList("Reset Bus | - | OK"));
    bench.device.set("read", {10, 3});
    EXPECT_EQ(bench.click("button_read_byte"), QStringList("Read Byte | A | Timeout"));
    make_change(bench.tab, {"spin_write_byte", 0xcc});
    bench.device.set("write", 7);
    EXPECT_EQ(bench.click("button_write_byte"), QStringList("Write Byte | CC | Unknown"));
    EXPECT_EQ(bench.next_request(bench.device, "write"), 0xcc);

    bench.device.misbehave({.error_code = 3}, "reset_bus");
    const int logged = bench.log->topLevelItemCount();
    make_change(bench.tab, {"button_reset_bus"});
    EXPECT_TRUE(TabBench::wait_for([&] { return bench.tab->error_count() == 1; }));
    EXPECT_EQ(bench.log->topLevelItemCount(), logged);
}

TEST(OneWireTab, WritesToTheDevicesThatTheLastSearchFound) {
    OneWireTab bench;
    make_change(bench.tab, {"spin_comand", 0x44});
    EXPECT_EQ(items_of(bench.targets), QStringList("Skip ID"));
    EXPECT_EQ(bench.click("button_write_comand"), QStringList("Write Byte | 44 to ID 0 | OK"));
    EXPECT_EQ(bench.next_request(bench.device, "write_command"), json({{"identifier", 0}, {"command", 0x44}}));

    EXPECT_EQ(bench.click("button_search_bus").size(), 9); // more IDs than fit into a packet

    const uint64_t first = 0xa1'0000'0000'000b'28, second = 0xff'ffff'ffff'fffe'01;
    bench.device.set("search_bus", {first, second});
    EXPECT_EQ(bench.click("button_search_bus"),
              QStringList({"Search Bus (1) | Family: 1, ID: FFFFFFFFFFFE, CRC: FF | OK",
                           "Search Bus (0) | Family: 28, ID: B, CRC: A1 | OK"}));
    const QStringList targets = {"Skip ID", "Match ID B", "Match ID FFFFFFFFFFFE"};
    EXPECT_EQ(items_of(bench.targets), targets);

    bench.device.set("search_bus", json::array());
    bench.device.set("search_bus_low_level", {{"status", 2}});
    EXPECT_EQ(bench.click("button_search_bus"), QStringList("Search Bus | - | No Presence"));
    EXPECT_EQ(items_of(bench.targets), targets);

    make_change(bench.tab, {"combo_write_comand", "Match ID FFFFFFFFFFFE"});
    EXPECT_EQ(bench.click("button_write_comand"), QStringList("Write Byte | 44 to ID FFFFFFFFFFFE | OK"));
    EXPECT_EQ(bench.next_request(bench.device, "write_command"), json({{"identifier", second}, {"command", 0x44}}));
}

INSTANTIATE_TEST_SUITE_P(Buses, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST(CANTab, ShowsReceivedFrames) {
    CANTab bench("can");
    bench.open();
    const json data = {1, 2, 0xff, 4, 5, 6, 7, 8};
    for (const json &frame : {json{0, 0x123, data, 2}, json{1, 5, data, 5}, json{2, 0x1fff'ffff, data, 15},
                              json{3, 0x800, data, 0}, json{9, 0x7ff, data, 255}})
        bench.device.callback("CALLBACK_FRAME_READ", frame);
    EXPECT_EQ(bench.wait_for_rows(5),
              QStringList({"Standard Data |  | 01 23 | 01 02 | 2", "Standard Remote |  | 05 |  | 5",
                           "Extended Data | 03 FF FF | 07 FF | 01 02 FF 04 05 06 07 08 | 15",
                           "Extended Remote | 01 | 00 |  | 0", "Unknown |  | 07 FF |  | 255"}));

    CANTab second("can_v2");
    second.open();
    second.device.callback("CALLBACK_FRAME_READ", {2, 0x1fff'ffff, {1, 2, 3, 4, 5, 6, 7, 8, 0, 0}});
    second.device.callback("CALLBACK_FRAME_READ", {1, 0x7ff, {0, 0, 0}});
    second.device.callback("CALLBACK_FRAME_READ", {0, 5, json::array()});
    EXPECT_EQ(second.wait_for_rows(3), QStringList({"Extended Data | 1F FF FF FF | 01 02 03 04 05 06 07 08 | 10",
                                                    "Standard Remote | 07 FF |  | 3", "Standard Data | 05 |  | 0"}));
    make_change(second.tab, {"button_clear_history"});
    EXPECT_EQ(second.history->model()->rowCount(), 0);
}

TEST(CANTab, ScrollsToNewFramesOnlyFromTheEnd) {
    CANTab bench("can");
    bench.open();
    const auto receive = [&](int count, int total) {
        for (int i = 0; i < count; ++i)
            bench.device.callback("CALLBACK_FRAME_READ", {0, i, json::array(), 0});
        bench.wait_for_rows(total);
    };
    const QScrollBar *bar = bench.history->verticalScrollBar();
    receive(200, 200);
    EXPECT_GT(bar->maximum(), 0);
    EXPECT_EQ(bar->value(), bar->maximum());
    bench.history->scrollToTop();
    receive(50, 250);
    EXPECT_EQ(bar->value(), 0);
}

TEST(CANTab, KeepsTheNewestFramesWhenTheHistoryIsFull) {
    CANTab bench("can_v2");
    bench.open();
    auto &history = dynamic_cast<can::FrameHistory &>(*bench.history->model());
    const int count = history.MAXIMUM_FRAMES + 1;
    for (int i = 0; i < count; ++i)
        history.add({uint32_t(i), 0, 0, {}});
    const int kept = history.MAXIMUM_FRAMES / 10 * 9;
    EXPECT_TRUE(bench.wait_for_rows(kept).last().contains("1E 84 80")); // 2,000,000, the newest identifier
    EXPECT_EQ(history.rowCount(), kept);
    expect_shown(bench.tab, {"The history is full. The oldest frames were removed."});
}

TEST(CANTab, SavesTheHistoryOrShowsTheError) {
    const QTemporaryDir directory;
    const QString path = directory.filePath("frames.log");
    CANTab bench("can");
    bench.open();
    bench.device.callback("CALLBACK_FRAME_READ", {0, 0x123, {1, 2}, 2});
    bench.device.callback("CALLBACK_FRAME_READ", {3, 0x800, json::array(), 4});
    bench.wait_for_rows(2);
    bench.save_history(path);
    EXPECT_TRUE(bench.proposed_path.endsWith("/can_quorblet_history.log"));
    const QByteArray saved = "Frame Type;Extended ID [Hex];Standard ID [Hex];Data [Hex];Length\n"
                             "Standard Data;;01 23;01 02;2\n"
                             "Extended Remote;01;00;;4\n";
    EXPECT_EQ(read_file(path), saved);

    {
        const FileSizeLimit full_disk(100);
        bench.save_history(path);
        EXPECT_THAT(bench.take_message().toStdString(),
                    testing::StartsWith("Could not write to " + path.toStdString() + ":\n\n"));
    }
    EXPECT_EQ(bench.proposed_path, path);
    EXPECT_EQ(read_file(path), saved);

    const QString nowhere = "/proc/frames.log";
    bench.save_history(nowhere);
    EXPECT_THAT(bench.take_message().toStdString(),
                testing::StartsWith("Could not open " + nowhere.toStdString() + " for writing:\n\n"));
}

TEST(CANTab, SavesTheHistoryOfADeviceThatIsUnpluggedMeanwhile) {
    const QTemporaryDir directory;
    const QString path = directory.filePath("frames.log");
    CANTab bench("can");
    bench.open();
    bench.device.callback("CALLBACK_FRAME_READ", {0, 0x123, {1, 2}, 2});
    bench.wait_for_rows(1);
    const QPointer<PluginBase> tab = bench.tab;
    bench.save_history(path, [&] {
        bench.close("abc");
        EXPECT_TRUE(bench.wait_for([&] { return tab.isNull(); }));
    });
    EXPECT_TRUE(bench.wait_for([&] { return QFile::exists(path); }));
    EXPECT_TRUE(read_file(path).endsWith("\nStandard Data;;01 23;01 02;2\n"));
}

TEST(CANTab, WritesFramesOfBothLayouts) {
    CANTab bench("can");
    bench.open();
    auto *extended = bench.tab->findChild<QWidget *>("spin_extended_id_hex");
    auto *data = bench.tab->findChild<QWidget *>("edit_data_hex");
    EXPECT_FALSE(extended->isEnabled());
    make_change(bench.tab, {"spin_extended_id_hex", 0x3ffff});
    make_change(bench.tab, {"spin_standard_id_hex", 0x7ff});
    make_change(bench.tab, {"edit_data_hex", "01 ab f"}); // half a byte
    make_change(bench.tab, {"spin_length", 4});
    const json bytes = {1, 0xab, 15, 0, 0, 0, 0, 0};
    for (const auto &[type, text, identifier] :
         {std::tuple(0, "Standard Data", 0x7ff), {2, "Extended Data", 0x1fff'ffff}}) {
        make_change(bench.tab, {"combo_frame_type", text});
        make_change(bench.tab, {"button_write_frame"});
        EXPECT_EQ(bench.next_request(bench.device, "write_frame"),
                  json({{"frame_type", type}, {"identifier", identifier}, {"data", bytes}, {"length", 4}}));
    }
    EXPECT_TRUE(extended->isEnabled() && data->isEnabled());
    make_change(bench.tab, {"combo_frame_type", "Standard Remote"});
    EXPECT_FALSE(extended->isEnabled() || data->isEnabled());

    bench.device.set("write_frame", false);
    make_change(bench.tab, {"button_write_frame"});
    EXPECT_EQ(bench.take_message(), "Could not write frame due to write buffer overflow.");
}

TEST(CANV2Tab, WritesOneFrameAfterTheOther) {
    CANTab bench("can_v2");
    bench.device.set("get_transceiver_configuration", {{"transceiver_mode", 1}}); // loopback
    bench.open();
    auto *write = bench.tab->findChild<QPushButton *>("button_write_frame");
    make_change(bench.tab, {"edit_data_hex", "01 02"});
    make_change(bench.tab, {"spin_identifier_hex", 0x1fff'ffff}); // too large for a standard frame
    write->click();
    EXPECT_FALSE(write->isEnabled());
    EXPECT_TRUE(TabBench::wait_for([&] { return write->isEnabled(); }));

    make_change(bench.tab, {"combo_frame_type", "Extended Remote"});
    make_change(bench.tab, {"spin_identifier_hex", 0x1fff'ffff});
    make_change(bench.tab, {"spin_length", 5});
    write->click();
    EXPECT_EQ(bench.wait_for_rows(2),
              QStringList({"Standard Data | 07 FF | 01 02 | 2", "Extended Remote | 1F FF FF FF |  | 5"}));

    bench.device.set("write_frame_low_level", false);
    write->click();
    EXPECT_EQ(bench.take_message(), "Could not write frame due to write buffer/backlog overflow.");
    bench.device.misbehave({.error_code = 3}, "write_frame_low_level");
    write->click();
    EXPECT_TRUE(TabBench::wait_for([&] { return write->isEnabled(); }));
    EXPECT_EQ(bench.tab->error_count(), 1);

    bench.device.misbehave({.delay = 100ms}, "write_frame_low_level");
    write->click();
    async_next_session(); // simulates a lost connection, which drops the answer
    bench.tab->stop_plugin();
    bench.tab->start_plugin();
    EXPECT_TRUE(TabBench::wait_for([&] { return write->isEnabled(); }));
}

TEST(CANV2Tab, ChecksTheQueuesBeforeItSavesThem) {
    CANTab bench("can_v2");
    bench.open();
    auto *save = bench.tab->findChild<QPushButton *>("button_save_queue_configuration");
    EXPECT_FALSE(save->isEnabled());
    const struct {
        std::string sizes;
        int backlog; // for each direction
        QString error;
    } cases[] = {
        {"16,x", 0, "Read Buffer Sizes could not be parsed as comma-separated list of integers."},
        {"16,", 0, "Read Buffer Sizes could not be parsed as comma-separated list of integers."},
        {QString(",1").repeated(33).mid(1).toStdString(), 0, "More than 32 Read Buffer Sizes specified."},
        {"8,0", 0, "Read Buffer Sizes cannot be 0."},
        {"40,0", 0, "Read Buffer Sizes must be in [-32..+32] range."},
        {"16,-8,1", 0, "More than 32 buffers used in total."},
        {"16,-8", 400, "Backlog cannot be longer than 768 frames in total."},
        {"", 400, "Backlog cannot be longer than 768 frames in total."},
    };
    for (const auto &[sizes, backlog, error] : cases) {
        make_change(bench.tab, {"edit_read_buffer_sizes", sizes});
        make_change(bench.tab, {"spin_write_backlog_size", backlog});
        make_change(bench.tab, {"spin_read_backlog_size", backlog});
        save->click();
        EXPECT_EQ(bench.take_message(), error);
        EXPECT_TRUE(save->isEnabled());
    }
    EXPECT_TRUE(bench.device.requests("set_queue_configuration_low_level").empty());

    make_change(bench.tab, {"button_reset_queue_configuration"});
    make_change(bench.tab, {"edit_read_buffer_sizes", " 20, -4 "});
    save->click();
    EXPECT_FALSE(save->isEnabled());
    const auto written = bench.next_request(bench.device, "set_queue_configuration_low_level");
    ASSERT_TRUE(written);
    EXPECT_EQ((*written)["read_buffer_sizes_length"], 2);
    EXPECT_EQ((*written)["read_buffer_sizes_data"][1], -4);
    EXPECT_EQ((*written)["write_backlog_size"], 384);

    bench.finish_calls();
    bench.device.misbehave({.error_code = 1}, "set_queue_configuration_low_level");
    make_change(bench.tab, {"edit_read_buffer_sizes", "5"});
    save->click();
    expect_shown(bench.tab, {"20,-4"});
}

TEST(CANV2Tab, KeepsQueuesThatAreEnteredDuringTheFirstRead) {
    CANTab bench("can_v2");
    bench.open();
    bench.tab->stop_plugin();
    bench.device.misbehave({.delay = 50ms}, "get_queue_configuration_low_level");
    bench.tab->start_plugin();
    auto *sizes = bench.tab->findChild<QLineEdit *>("edit_read_buffer_sizes");
    sizes->selectAll();
    QTest::keyClicks(sizes, "2");
    bench.finish_calls();
    EXPECT_EQ(sizes->text(), "2");
}

TEST(CANV2Tab, KeepsAFilterForEachReadBuffer) {
    CANTab bench("can_v2");
    bench.device.set("get_read_filter_configuration", {2, 0x1fff'ffff, 0x1234'5678}, 31);
    bench.open();
    auto *save = bench.tab->findChild<QPushButton *>("button_save_read_filter_configuration");
    auto *mask = bench.tab->findChild<QSpinBox *>("spin_filter_mask");
    make_change(bench.tab, {"combo_read_buffer", "31"});
    expect_shown(bench.tab, {"Match Extended Only", "1F FF FF FF", "12 34 56 78"});
    EXPECT_FALSE(save->isEnabled());

    make_change(bench.tab, {"combo_read_buffer", "7"});
    EXPECT_TRUE(TabBench::wait_for([&] { return bench.tab->findChild<QWidget *>("combo_filter_mode")->isEnabled(); }));
    EXPECT_FALSE(save->isEnabled() || mask->isEnabled());
    make_change(bench.tab, {"combo_filter_mode", "Match Standard Only"});
    make_change(bench.tab, {"spin_filter_mask", 0xfff});
    make_change(bench.tab, {"spin_filter_identifier", 0x123});
    save->click();
    EXPECT_EQ(bench.next_request(bench.device, "set_read_filter_configuration"),
              json({{"buffer_index", 7}, {"filter_mode", 1}, {"filter_mask", 0x7ff}, {"filter_identifier", 0x123}}));

    make_change(bench.tab, {"spin_filter_mask", 1}); // not saved
    make_change(bench.tab, {"combo_read_buffer", "31"});
    EXPECT_EQ(mask->value(), 0x1fff'ffff);
    make_change(bench.tab, {"combo_read_buffer", "7"});
    EXPECT_EQ(mask->value(), 0x7ff);
    EXPECT_FALSE(save->isEnabled());
}

TEST(CANV2Tab, TheNextKeyPressAfterSavingResetsNothing) {
    CANTab bench("can_v2");
    bench.open();
    make_change(bench.tab, {"spin_sample_point", 66.6});
    auto *save = bench.tab->findChild<QPushButton *>("button_save_transceiver_configuration");
    bench.tab->findChild<QTabWidget *>()->setCurrentWidget(save->parentWidget());
    save->setFocus();
    save->click();
    bench.finish_calls();
    QTest::keyClick(bench.tab->window()->focusWidget(), Qt::Key_Space);
    expect_shown(bench.tab, {"66.6"});
}

TEST(CANV2Tab, KeepsAnEnteredFilterWhenTheTabIsLeft) {
    CANTab bench("can_v2");
    bench.open();
    const auto *mode = bench.tab->findChild<QWidget *>("combo_filter_mode");
    auto *save = bench.tab->findChild<QPushButton *>("button_save_read_filter_configuration");
    ASSERT_TRUE(TabBench::wait_for([&] { return mode->isEnabled(); }));
    make_change(bench.tab, {"combo_filter_mode", "Match Standard Only"});
    make_change(bench.tab, {"spin_filter_mask", 0x7f0});
    bench.tab->stop_plugin();
    bench.device.misbehave({.delay = 50ms}, "get_read_filter_configuration");
    bench.tab->start_plugin();
    ASSERT_TRUE(TabBench::wait_for([&] { return bench.tab->is_started(); }));
    save->click();
    EXPECT_EQ(bench.next_request(bench.device, "set_read_filter_configuration"),
              json({{"buffer_index", 0}, {"filter_mode", 1}, {"filter_mask", 0x7f0}, {"filter_identifier", 0}}));
    bench.finish_calls();
    expect_shown(bench.tab, {"Match Standard Only", "07 F0"}); // not the stale answer
    EXPECT_FALSE(save->isEnabled());
}

TEST(CANV2Tab, DisablesAFilterUntilItIsRead) {
    CANTab bench("can_v2");
    bench.device.set("get_read_filter_configuration", {1, 0x7f0, 0x120}, 0);
    bench.device.misbehave({.error_code = 3, .requests = 1}, "get_read_filter_configuration");
    bench.open();
    const auto *mode = bench.tab->findChild<QWidget *>("combo_filter_mode");
    const auto *reset = bench.tab->findChild<QWidget *>("button_reset_read_filter_configuration");
    EXPECT_FALSE(mode->isEnabled() || reset->isEnabled());
    EXPECT_TRUE(TabBench::wait_for([&] { return mode->isEnabled() && reset->isEnabled(); })) << "the read is retried";
    expect_shown(bench.tab, {"Match Standard Only", "07 F0", "01 20"});
    EXPECT_EQ(bench.tab->error_count(), 1);
}

TEST(DMXTab, ReadsTheModulesFrameBeforeSendingOne) {
    DMXTab bench;
    std::vector<int> frame(512);
    frame[0] = 255, frame[1] = 7, frame[2] = 8, frame[511] = 100;
    bench.device.set("read_frame", frame);
    bench.device.misbehave({.error_code = 3}, "read_frame_low_level");
    bench.open();
    bench.begin_frame();
    EXPECT_EQ(bench.count_written(), 0) << "would switch the lamps off";
    EXPECT_GE(bench.tab->error_count(), 1);
    EXPECT_TRUE(bench.channel(1)->isReadOnly());

    bench.device.misbehave({}, "read_frame_low_level");
    EXPECT_TRUE(TabBench::wait_for([&] { return !bench.channel(1)->isReadOnly(); })) << "the read is retried";
    EXPECT_TRUE(TabBench::wait_for([&] { return bench.channel(1)->value() == 255; }));
    bench.channel(4)->setValue(40);
    frame[3] = 40;
    bench.begin_frame();
    EXPECT_EQ(bench.count_written(), CHUNKS);
    EXPECT_EQ(bench.device.get("read_frame"), frame);

    const QImage bars = bench.tab->findChild<QWidget *>("overview")->grab().toImage();
    EXPECT_EQ(bars.size(), QSize(512, 32));
    for (const auto &[column, height] : {std::pair(0, 31), {1, 0}, {2, 1}, {3, 5}, {511, 12}}) {
        int black = 0;
        while (black < 32 && bars.pixelColor(column, 31 - black) == Qt::black)
            ++black;
        EXPECT_EQ(black, height) << column;
    }
}

// A second read would delay the user's first change.
TEST(DMXTab, ReadsTheModulesFrameOnlyOnceOverASlowLink) {
    DMXTab bench;
    bench.device.misbehave({.delay = 110ms}, "read_frame_low_level"); // the whole frame takes longer than a second
    bench.open();
    EXPECT_TRUE(TabBench::wait_for([&] { return !bench.channel(1)->isReadOnly(); }));
    bench.channel(1)->setValue(40);
    bench.begin_frame();
    EXPECT_EQ(bench.count_written(), CHUNKS);
    EXPECT_EQ(bench.device.requests("read_frame_low_level").size(), 10u);
}

TEST(DMXTab, KeepsTheModulesFrameIfTheModeIsChangedBackAtOnce) {
    DMXTab bench;
    const std::vector<int> frame = bench.begin_first_read();
    std::promise<void> chosen; // a slow call, so that "Slave" isn't written
    bench.tab->queue([&chosen] { chosen.get_future().wait(); });
    make_change(bench.tab, {"combo_dmx_mode", "Slave"});
    make_change(bench.tab, {"combo_dmx_mode", "Master"});
    chosen.set_value();
    EXPECT_TRUE(TabBench::wait_for([&] { return !bench.channel(1)->isReadOnly(); }));
    bench.begin_frame();
    EXPECT_EQ(bench.count_written(), CHUNKS);
    EXPECT_EQ(bench.device.get("read_frame"), frame);
}

TEST(DMXTab, KeepsTheModulesFrameIfItWasASlaveMeanwhile) {
    DMXTab bench;
    const std::vector<int> frame = bench.begin_first_read();
    make_change(bench.tab, {"combo_dmx_mode", "Slave"});
    EXPECT_EQ(bench.next_request(bench.device, "set_dmx_mode"), 1);
    make_change(bench.tab, {"combo_dmx_mode", "Master"});
    EXPECT_TRUE(TabBench::wait_for([&] { return !bench.channel(1)->isReadOnly(); }));
    bench.begin_frame();
    EXPECT_EQ(bench.device.get("read_frame"), frame);
}

TEST(DMXTab, KeepsTheModulesFrameIfTheModeIsChangedBeforeItIsReadAgain) {
    DMXTab bench;
    bench.open();
    bench.tab->stop_plugin();
    EXPECT_TRUE(bench.channel(1)->isReadOnly());
    std::vector<int> frame(512);
    frame[0] = 255;
    bench.device.set("read_frame", frame); // by another program
    bench.device.misbehave({.delay = 100ms, .requests = 1}, "get_dmx_mode");
    const size_t reads = bench.device.requests("get_dmx_mode").size();
    bench.tab->start_plugin();
    for (const bool is_started : {false, true}) {
        EXPECT_TRUE(
            TabBench::wait_for([&] { return !is_started || bench.device.requests("get_dmx_mode").size() > reads; }));
        make_change(bench.tab, {"combo_dmx_mode", "Slave"});
        make_change(bench.tab, {"combo_dmx_mode", "Master"});
        EXPECT_TRUE(bench.channel(1)->isReadOnly());
    }
    EXPECT_TRUE(TabBench::wait_for([&] { return !bench.channel(1)->isReadOnly(); }));
    bench.begin_frame();
    EXPECT_EQ(bench.device.get("read_frame"), frame);
}

TEST(DMXTab, SendsTheLastReceivedFrameAfterBecomingMaster) {
    DMXTab bench;
    bench.device.set("get_dmx_mode", 1);
    bench.open();
    auto *duration = bench.tab->findChild<QSpinBox *>("spin_frame_duration");
    auto *slider = bench.tab->findChild<QSlider *>("slider_channel_1");
    EXPECT_TRUE(bench.channel(1)->isReadOnly() && !slider->isEnabled() && duration->isHidden());

    std::vector<int> frame(600, 9); // more values than channels
    frame[0] = 77;
    bench.device.callback("CALLBACK_FRAME", {frame, 1});
    EXPECT_TRUE(TabBench::wait_for([&] { return slider->value() == 77; }));
    EXPECT_EQ(bench.channel(1)->value(), 77);

    bench.tab->stop_plugin();
    bench.tab->start_plugin();
    EXPECT_TRUE(TabBench::wait_for([&] { return bench.tab->is_started(); }));
    bench.finish_calls();
    make_change(bench.tab, {"combo_dmx_mode", "Master"});
    EXPECT_EQ(bench.next_request(bench.device, "set_dmx_mode"), 0);
    EXPECT_TRUE(TabBench::wait_for([&] { return !bench.channel(1)->isReadOnly() && !duration->isHidden(); }));
    bench.finish_calls();
    bench.begin_frame();
    frame.resize(512);
    EXPECT_EQ(bench.device.get("read_frame"), frame);

    make_change(bench.tab, {"spin_frame_duration", 0});
    EXPECT_EQ(bench.next_request(bench.device, "set_frame_duration"), 0);
}

TEST(DMXTab, SkipsFramesWhileAWriteIsPending) {
    DMXTab bench;
    bench.open();
    bench.device.misbehave({.delay = 50ms}, "write_frame_low_level");
    for (int i = 0; i < 10; ++i)
        bench.device.callback("CALLBACK_FRAME_STARTED");
    EXPECT_TRUE(TabBench::wait_for([&] { return bench.count_written() == CHUNKS; }));
    bench.finish_calls();
    EXPECT_EQ(bench.count_written(), CHUNKS);
    bench.device.misbehave({});
    bench.begin_frame();
    EXPECT_EQ(bench.count_written(), 2 * CHUNKS);
}

TEST(DMXTab, ScrollsToTheChannelClickedInTheOverview) {
    DMXTab bench;
    bench.open();
    const auto *bar = bench.tab->findChild<QTableWidget *>()->verticalScrollBar();
    for (const int channel : {300, 0}) {
        QTest::mouseClick(bench.tab->findChild<QWidget *>("overview"), Qt::LeftButton, {}, QPoint(channel, 5));
        EXPECT_EQ(bar->value(), channel);
        EXPECT_TRUE(bench.channel(channel + 1));
    }
}
