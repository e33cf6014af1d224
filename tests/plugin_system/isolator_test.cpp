#include "tab_cases.h"

TEST(Isolator, OpensTheModuleBehindIt) {
    TabBench bench;
    SimulatedDevice &isolator = bench.simulator.plug("isolator", "iso");
    PluginBase *tab = bench.open("iso");
    const QStringList nothing = {"Unknown Quorblet (Did you connect a Quorblet?)", "Open Quorblet"};
    const auto *open = tab->findChild<QPushButton *>("button_open_quorblet");
    expect_shown(tab, nothing);
    EXPECT_FALSE(open->isEnabled());

    // Its record comes later than the isolator's word of it.
    bench.simulator.plug("temperature_v2", "abc", {.parent = "iso", .position = 'z'});
    isolator.set("get_statistics", {12, 4294967295, 2113, "abc"});
    expect_shown(tab, nothing + QStringList{"12", "4294967295"});
    bench.add("abc");
    expect_shown(tab, {"<b>Temperature Quorblet 2.0</b> with UID \"abc\"", "Open Temperature Quorblet 2.0"});
    make_change(tab, {"button_open_quorblet", nullptr});
    EXPECT_EQ(bench.log.last(), "showed abc");

    bench.simulator.unplug("abc");
    bench.simulator.plug("humidity_v2", "xyz", {.parent = "iso", .position = 'z'});
    bench.add("xyz");
    isolator.set("get_statistics", {13, 5, 283, "xyz"});
    expect_shown(tab, {"Open Humidity Quorblet 2.0"});
    make_change(tab, {"button_open_quorblet", nullptr});
    EXPECT_EQ(bench.log.last(), "showed xyz");

    isolator.set("get_statistics", {13, 5, 0, ""});
    expect_shown(tab, nothing);
    EXPECT_FALSE(open->isEnabled());
}
