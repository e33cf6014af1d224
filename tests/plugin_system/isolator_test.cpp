#include "tests/plugin_system/tab_cases.h"

TEST(Isolator, OpensTheModuleBehindIt) {
    TabBench bench;
    SimulatedDevice &isolator = bench.simulator.plug("isolator", "iso");
    PluginBase *tab = bench.open("iso");
    const QStringList nothing = {"Unknown Quorblet (Did you connect a Quorblet?)", "Open Quorblet"};
    const auto *open = tab->findChild<QPushButton *>("button_open_quorblet");
    expect_shown(tab, nothing);
    EXPECT_FALSE(open->isEnabled());

    // The isolator reports the module before its record exists.
    bench.simulator.plug("temperature_v2", "abc", {.parent = "iso"});
    expect_shown(tab, nothing);
    EXPECT_EQ(bench.add("abc")->device_info()->position, "z");
    expect_shown(tab, {"<b>Temperature Quorblet 2.0</b> with UID \"abc\"", "Open Temperature Quorblet 2.0"});
    make_change(tab, {"button_open_quorblet", nullptr});
    EXPECT_EQ(bench.log.last(), "showed abc");

    bench.simulator.unplug("abc");
    expect_shown(tab, nothing);
    bench.simulator.plug("humidity_v2", "xyz", {.parent = "iso"});
    bench.add("xyz");
    expect_shown(tab, {"Open Humidity Quorblet 2.0"});
    make_change(tab, {"button_open_quorblet", nullptr});
    EXPECT_EQ(bench.log.last(), "showed xyz");

    isolator.set("get_statistics", {12, 4294967295, 0, ""});
    expect_shown(tab, nothing + QStringList{"12", "4294967295"});
    EXPECT_FALSE(open->isEnabled());
}
