#include "bindings/quorb_oxa.h"
#include "simulator/oxa/board.h"
#include "tests/support/print_qt.h"
#include "tests/support/tab_bench.h"

#include <gtest/gtest.h>

using simulated_oxa::Board;

namespace {

struct OxaTab : testing::Test {
    PluginBase *open() {
        PluginBase *tab = bench.open("oxa");
        EXPECT_TRUE(bench.wait_for([&] { return tab->findChild<QTabWidget *>("tab_widget")->isVisible(); }));
        return tab;
    }

    TabBench bench;
    Board &board = Board::of(bench.simulator.plug<QuorbOXA>("oxa"));
};

} // namespace

TEST_F(OxaTab, KnowsImageExtensionsAndSoftwareOfTheBoard) {
    board.write_file("/etc/qn_image_version", "1.14 (full)\n");
    board.write_file("/tmp/extension_position_1.conf", "type = 4\nmac = 40:D8:55:02:A1:00\n");
    board.set_run("update_qn_software_get_installed_versions.py",
                  {.output = R"({"bindings": {"python": "2.1.30", "c": "2.1.33"}, "quorbv": "2.4.19"})"});
    PluginBase *tab = open();
    const auto info = std::dynamic_pointer_cast<QuorbOXAInfo>(tab->device_info());
    ASSERT_TRUE(bench.wait_for([&] { return info->bindings_infos->size() == 2; }));
    EXPECT_EQ(info->firmware_version_installed, (Version{1, 14, 0}));
    ASSERT_TRUE(info->extensions[1]);
    EXPECT_EQ(info->extensions[1]->name, "Ethernet Extension");
    EXPECT_EQ(info->bindings_infos.get()[0]->name, "Python Bindings");
    EXPECT_EQ(info->quorbv_info->get()->firmware_version_installed, (Version{2, 4, 19}));
}

TEST_F(OxaTab, SaysWhatIsWrongWithTheImage) {
    board.write_file("/etc/qn_image_version", "1.14");
    PluginBase *tab = bench.open("oxa");
    const auto *label = tab->findChild<QLabel *>("label_discovering");
    EXPECT_TRUE(bench.wait_for([&] { return label->text() == "Error: Could not parse Image Version: 1.14"; }));
    EXPECT_FALSE(tab->findChild<QTabWidget *>("tab_widget")->isVisible());
}

TEST_F(OxaTab, LeavesNothingBehindOnTheBoard) {
    open();
    bench.close("oxa");
    EXPECT_TRUE(board.wait_for([&] { return board.sessions() == 0 && board.references() == 0; }));
}
