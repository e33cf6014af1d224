#include <QTreeWidget>

#include "tab_cases.h"
#include "tests/support/print_qt.h"

namespace {

QStringList items_of(const QComboBox *combo) {
    QStringList items;
    for (int i = 0; i < combo->count(); ++i)
        items += combo->itemText(i);
    return items;
}

struct OneWireTab : TabBench {
    // Clicks, and returns what is logged about it, newest first.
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

    EXPECT_EQ(bench.click("button_search_bus").size(), 9); // more than fit into a packet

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
