#include "tests/oxa/tab_of_board.h"

using simulated_oxa::CannedRun;

TEST_F(OxaTab, ReadsImageExtensionsAndSoftware) {
    board.write_file("/etc/qn_image_version", "1.14 (full)\n");
    board.write_file("/tmp/extension_position_1.conf", "type = 4\nmac = 40:D8:55:02:A1:00\n");
    board.set_run("update_qn_software_get_installed_versions.py",
                  {.output = R"({"bindings": {"python": "2.1.30", "c": "2.1.33"}, "quorbv": "2.4.19"})"});
    open();
    const auto info = std::dynamic_pointer_cast<QuorbOXAInfo>(tab->device_info());
    ASSERT_TRUE(bench.wait_for([&] { return info->bindings_infos->size() == 2; }));
    EXPECT_EQ(info->firmware_version_installed, (Version{1, 14, 0}));
    ASSERT_TRUE(info->extensions[1]);
    EXPECT_EQ(info->extensions[1]->name, "Ethernet Extension");
    EXPECT_EQ(info->bindings_infos.get()[0]->name, "Python Bindings");
    EXPECT_EQ(info->quorbv_info->get()->firmware_version_installed, (Version{2, 4, 19}));
}

TEST_F(OxaTab, ReportsAnUnknownImageVersion) {
    board.write_file("/etc/qn_image_version", "1.14");
    tab = bench.open("oxa");
    const auto *label = find<QLabel>("label_discovering");
    EXPECT_TRUE(bench.wait_for([&] { return label->text() == "Error: Could not parse Image Version: 1.14"; }));
    EXPECT_FALSE(find<QTabWidget>("tab_widget")->isVisible());
}

TEST_F(OxaTab, OffersTheFirstNecessaryUpdate) {
    const Version none{0, 0, 0}, old{1, 13, 0}, first{1, 14, 0}, latest{1, 16, 0};
    const Version outdated{2, 0, 0}, current{2, 1, 0};
    const struct {
        Version image, viewer, bindings;
        QString button, tool_tip; // empty if nothing is offered
    } CASES[] = {
        {latest, current, current, "", ""},
        {none, none, current, "", ""}, // not known yet
        {old, current, current, "Update Image for OXA Quorb", "Image Update for OXA Quorb available"},
        {old, outdated, outdated, "Update Image for OXA Quorb", "Image Update for OXA Quorb available"},
        {first, current, current, "Update Image for OXA Quorb", "Image Update for OXA Quorb available"},
        {first, outdated, outdated, "Update Bindings and Quorb Viewer for OXA Quorb",
         "Binding and Quorb Viewer Updates for OXA Quorb available"},
        {latest, current, outdated, "Update Bindings for OXA Quorb", "Binding Updates for OXA Quorb available"},
        {latest, outdated, current, "Update Quorb Viewer for OXA Quorb", "Quorb Viewer Update for OXA Quorb available"},
    };
    board.set_run("update_qn_software_get_installed_versions.py",
                  {.output = R"({"bindings": {"python": "2.1.0"}, "quorbv": "2.1.0"})"});
    open();
    const auto info = std::dynamic_pointer_cast<QuorbOXAInfo>(tab->device_info());
    ASSERT_TRUE(bench.wait_for([&] { return info->bindings_infos->size() == 1; }));
    QPushButton button;
    tab->info_bar.button_update = &button;
    for (const auto &[image, viewer, bindings, text, tool_tip] : CASES) {
        SCOPED_TRACE((text + get_version_string(image)).toStdString());
        info->firmware_version_installed = image;
        info->firmware_version_latest = latest;
        const auto quorbv = info->quorbv_info.get();
        quorbv->firmware_version_installed = viewer;
        quorbv->firmware_version_latest = current;
        info->bindings_infos->front()->firmware_version_installed = bindings;
        info->bindings_infos->front()->firmware_version_latest = current;
        info->mark_as_changed();
        inventory().sync();
        EXPECT_EQ(button.isVisibleTo(nullptr), !text.isEmpty());
        if (!text.isEmpty()) {
            EXPECT_EQ(button.text(), text);
        }
        const QWidget *marker = bench.tabs.tabBar()->tabButton(bench.tabs.currentIndex(), QTabBar::RightSide);
        EXPECT_EQ(marker ? marker->toolTip() : QString(), tool_tip);
    }
}

// When the board restarts, its tab is removed, whatever the tab is doing.
TEST_F(OxaTab, CanBeRemovedWhileItIsBusy) {
    board.set_run("overview.py", {.ends = CannedRun::Ends::when_killed});
    board.write_file("/var/log/quorbd.log", std::string(1 << 20, 'a'));
    board.set_read_pause(std::chrono::milliseconds(20));
    open();
    ASSERT_TRUE(board.wait_for([&] { return !board.calls("spawn_process").empty(); }));
    pages->setCurrentWidget(find<QWidget>("tab_importexport"));
    find<QWidget>("tab_systemlogs")->findChild<QPushButton *>("button_refresh")->click();
    ASSERT_TRUE(board.wait_for([&] { return board.calls("read_file_async").size() > 20; }));
    bench.close("oxa");
    EXPECT_TRUE(board.wait_for([&] { return board.sessions() == 0 && board.references() == 0; }));
}

TEST_F(OxaTab, ClosesWhenTheBoardHasRestarted) {
    open("tab_importexport");
    for (QAction *action : tab->findChildren<QAction *>()) {
        if (action->text() == "Reboot OXA Quorb")
            action->trigger();
    }
    // The board has lost the session. The tab notices that at the next keep-alive request.
    EXPECT_TRUE(soon([&] { return bench.log.contains("removed oxa"); }));
    EXPECT_EQ(bench.tabs.findChild<QMessageBox *>(), nullptr);
    EXPECT_EQ(board.references(), 0);
}

TEST_F(OxaTab, ReleasesAllObjects) {
    open();
    bench.close("oxa");
    EXPECT_TRUE(board.wait_for([&] { return board.sessions() == 0 && board.references() == 0; }));
}
