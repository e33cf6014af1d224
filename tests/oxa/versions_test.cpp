#include <QTreeView>

#include "tests/oxa/tab_of_board.h"

namespace {

struct Versions : OxaTab {
    QString version(int row, const char *view = "tree_main") const {
        return find<QTreeView>(view)->model()->index(row, 1).data().toString();
    }

    void select(const char *view) { find<QTabWidget>("tabs")->setCurrentWidget(find<QTreeView>(view)); }

    void write_changelog(const std::string &bindings, const std::string &text) {
        board.write_file("/usr/quenlo/bindings/" + bindings + "/changelog.txt", text);
    }
};

const char *const BINDINGS[] = {"c",    "csharp", "delphi", "java", "javascript", "matlab",
                                "perl", "php",    "python", "ruby", "shell",      "vbnet"};

} // namespace

TEST_F(Versions, OfDaemonsAndBindings) {
    write_changelog("c", "2.0.0:\n- first\n2014-12-10: 2.1.4 (0123abc)\n- \xFC\n2.1.5 is not out yet\n");
    write_changelog("vbnet", "2014-12-10: 2.1.4 (0123abc)\n2.1.5:\n- by hand\n");
    write_changelog("shell", "nothing yet\n");
    for (const char *other : {"csharp", "python"})
        std::filesystem::remove_all(board.folder() / "usr/quenlo/bindings" / other);
    open("tab_versions");
    ASSERT_TRUE(bench.wait_for([&] { return version(0) != "Collecting Data..."; }));
    EXPECT_EQ(version(0), "2.3.2");
    EXPECT_EQ(version(1), "2.0.5");
    EXPECT_EQ(version(2), "1.14 (full)");
    EXPECT_EQ(version(3), "2.1.4");
    EXPECT_EQ(version(4), "Unknown");
    EXPECT_EQ(version(13), "Unknown");
    EXPECT_EQ(version(14), "2.1.5");
}

TEST_F(Versions, AreReadAgainUntilAllAreKnown) {
    std::string lines;
    for (int i = 1; i <= 14; ++i)
        lines += std::to_string(i) + '\n';
    board.set_run("versions_main.py", {.output = lines});
    open("tab_versions");
    const auto runs = [this] {
        return std::ranges::count_if(board.calls("spawn_process"), [](const simulated_oxa::Call &call) {
            return call.arguments.dump().find("versions_main") != std::string::npos;
        });
    };
    ASSERT_TRUE(board.wait_for([&] { return runs() == 1; }));
    wait_for_scripts();
    bench.finish_calls();
    EXPECT_EQ(version(0), "Collecting Data...");
    board.set_run("versions_main.py", {.output = lines + "15\n"});
    EXPECT_TRUE(bench.wait_for([&] {
        pages->setCurrentIndex(0);
        pages->setCurrentWidget(find<QWidget>("tab_versions"));
        return version(0) == "1";
    }));
    EXPECT_EQ(version(14), "15");
}

TEST_F(Versions, OfALanguagesPackagesAreReadOnce) {
    board.write_file("/etc/qn_installed_versions",
                     R"({"java": {"packages": [["jdk", "8", "Java"], ["ant", "1.9", ""]]}})");
    open("tab_versions");
    select("tree_java");
    select("tree_perl"); // before the answer arrives
    select("tree_java");
    EXPECT_TRUE(bench.wait_for([&] { return version(1, "tree_java") == "1.9"; }));
    select("tree_perl"); // the file lists no packages for it
    EXPECT_EQ(find<QTreeView>("tree_perl")->model()->index(0, 0).data(), "Collecting data...");
    select("tree_java");
    EXPECT_EQ(version(0, "tree_java"), "8");
    EXPECT_EQ(std::ranges::count_if(board.calls("open_file"),
                                    [](const simulated_oxa::Call &call) {
                                        return call.arguments["name_string_id"] == "/etc/qn_installed_versions";
                                    }),
              1);
}

TEST_F(Versions, RequireAllChangelogs) {
    for (const char *name : BINDINGS)
        write_changelog(name, "2.1.7:\n");
    write_changelog("ruby", "");
    open();
    const QString expected = "Failed to query OXA Quorb bindings versions: "
                             "Script error 1: Could not read Ruby Bindings installed version";
    EXPECT_TRUE(bench.wait_for([&] { return bench.log.contains(expected); })) << bench.log.join("\n").toStdString();
    bench.close("oxa");

    write_changelog("ruby", "2.1.8:\n");
    open();
    const auto info = std::dynamic_pointer_cast<QuorbOXAInfo>(tab->device_info());
    ASSERT_TRUE(bench.wait_for([&] { return info->bindings_infos->size() == std::size(BINDINGS); }));
    EXPECT_EQ(info->bindings_infos->at(9)->firmware_version_installed, (Version{2, 1, 8}));
    EXPECT_EQ(info->quorbv_info->get()->firmware_version_installed, (Version{2, 4, 19}));
}

TEST_F(Versions, CauseNoErrorMessageAfterADisconnect) {
    const std::string script = "update_qn_software_get_installed_versions";
    board.set_run(script + ".py", {.ends = simulated_oxa::CannedRun::Ends::when_killed});
    open();
    ASSERT_TRUE(bench.wait_for([&] {
        return std::ranges::any_of(board.calls("spawn_process"), [&](const simulated_oxa::Call &call) {
            return call.arguments.dump().find(script) != std::string::npos;
        });
    }));
    bench.log.clear();
    tab->destroy_plugin(); // it is deleted a moment later
    wait_for_scripts();
    bench.finish_calls();
    EXPECT_EQ(bench.log, QStringList());
}
