#include <QTextEdit>

#include "oxa/board/script_runner.h"
#include "simulator/zip_file.h"
#include "tests/flashing/maker_address.h"
#include "tests/oxa/board/board_client.h"
#include "tests/oxa/tab_of_board.h"

namespace {

std::string pack(const std::vector<ArchiveMember> &members) {
    return zip_file(members).toStdString();
}

// A board with viewer 2.4.19 and bindings 2.1.9, and a server with newer versions.
struct SoftwareUpdate : OxaTab {
    void open_dialog() {
        (tab ? tab : open())->show_software_update();
        dialog = tab->findChild<QDialog *>();
        ASSERT_TRUE(dialog);
        next = dialog->findChild<QPushButton *>("pbutton_p");
    }

    // Clicks the primary button, waits until it is enabled again, and returns the text of the dialog.
    QString go_on() {
        next->click();
        EXPECT_TRUE(soon([&] { return next->isEnabled(); }));
        return dialog->findChild<QTextEdit *>("tedit_main")->toPlainText().trimmed();
    }

    // Publishes these versions. All other bindings are up to date.
    void publish(const std::string &viewer, const std::map<std::string, std::string> &bindings) {
        std::string list = "quorbs:dc:2.0.1\nbindings:rust:1.0.0\ntools:quorbv:" + viewer + '\n';
        for (const std::string name : {"c", "csharp", "delphi", "java", "javascript", "matlab", "perl", "php", "python",
                                       "ruby", "shell", "vbnet"})
            list += "bindings:" + name + ':' + (bindings.contains(name) ? bindings.at(name) : "2.1.9") + '\n';
        server.put("/latest_versions.txt", list);
    }

    DownloadServer server;
    const MakerAddress address{server};
    QPointer<QDialog> dialog;
    QPushButton *next = nullptr;
};

} // namespace

TEST_F(SoftwareUpdate, InstallsAllItCanAndReportsFailures) {
    publish("2.4.20", {{"shell", "2.1.10"}, {"matlab", "2.2.0"}, {"perl", "2.1.10"}});
    const std::string changes = "2016-06-01: 2.1.10 (0123abc)\n";
    server.put("/tools/quorbv/linux/quorbv_linux_latest.deb", "viewer");
    server.put("/bindings/shell/quenlo_shell_bindings_latest.zip",
               pack({{"quenlo", "#!/bin/sh"}, {"quenlo-bash-completion.sh", ""}, {"changelog.txt", changes.c_str()}}));
    server.put("/bindings/matlab/quenlo_matlab_bindings_latest.zip", pack({{"changelog.txt", "2.2.0: new"}}));
    server.put("/bindings/perl/quenlo_perl_bindings_latest.zip", "no archive");
    open_dialog();

    EXPECT_EQ(go_on(), "The following updates are available:\nQuorb Viewer [2.4.19 --> 2.4.20]\n"
                       "Octave Bindings [2.1.9 --> 2.2.0]\nPerl Bindings [2.1.9 --> 2.1.10]\n"
                       "Shell Bindings [2.1.9 --> 2.1.10]\nNotice: The update might take up to 2 hours. During the "
                       "process it might look like being stuck on the Ruby bindings update. This is expected, please "
                       "be patient!");
    EXPECT_EQ(next->text(), "Update");
    EXPECT_EQ(go_on(), "Error while installing Perl Bindings:\nScript error 1: <empty error message>");
    EXPECT_EQ(board.read_file("/usr/local/bin/quenlo"), "#!/bin/sh");
    EXPECT_EQ(board.read_file("/usr/quenlo/bindings/shell/changelog.txt"), changes);
    EXPECT_EQ(board.read_file("/usr/quenlo/bindings/matlab/changelog.txt"), "2.2.0: new");
    const std::string calls = board.read_file("/var/log/calls");
    EXPECT_NE(calls.find("apt-get remove --purge quorbv -y\ndpkg -i /tmp/"), std::string::npos) << calls;

    const auto info = std::dynamic_pointer_cast<QuorbOXAInfo>(tab->device_info());
    dialog->close();
    EXPECT_TRUE(bench.wait_for([&] {
        return std::ranges::any_of(info->bindings_infos.get(), [](const auto &bindings) {
            return bindings->firmware_version_installed.get() == Version{2, 1, 10};
        });
    }));
}

TEST_F(SoftwareUpdate, InstallsNothingWithoutEveryPackage) {
    publish("2.4.19", {{"c", "2.1.10"}, {"shell", "2.1.10"}});
    server.put("/bindings/shell/quenlo_shell_bindings_latest.zip", pack({{"quenlo", ""}}));
    open_dialog();
    go_on();
    EXPECT_EQ(go_on().section('\n', 0, 1), "Error while downloading C/C++ Bindings update:\nHTTP Error 404: Not Found");
    EXPECT_EQ(next->text(), "Check for Updates");
    for (const auto &call : board.calls("open_file"))
        EXPECT_EQ(call.arguments.dump().find("bindings_latest"), std::string::npos);
}

TEST_F(SoftwareUpdate, DoesNotInstallTheViewerOnAnOldImage) {
    board.write_file("/etc/qn_image_version", "1.13 (full)");
    publish("2.4.20", {});
    open_dialog();
    EXPECT_TRUE(go_on().contains("Will not be installed: Quorb Viewer 2.4 requires at least OXA Quorb Image 1.14"));
    EXPECT_EQ(go_on(), "Update successful!");
    EXPECT_EQ(server.take_requests(), std::vector<std::string>{"/latest_versions.txt"});
}

TEST_F(SoftwareUpdate, ReportsWhyVersionsAreUnknown) {
    const std::string installed = R"({"quorbv": "2.4.19", "bindings": {"c": "2.1.9"}})";
    const QString of_board = "Error while getting installed versions from the OXA Quorb",
                  of_maker = "Error while getting latest versions from 127.0.0.1. Please make sure that your internet "
                             "connection is working.";
    const struct {
        simulated_oxa::CannedRun run;
        std::string list;
        QString text;
    } CASES[] = {
        {{.exit_code = 1, .errors = "<b>no</b> dpkg"}, "", of_board + ":\nScript error 1: <b>no</b> dpkg"},
        {{.output = "no JSON"}, "", of_board + '.'},
        {{.output = R"({"quorbv": "2.4.19", "bindings": {"c": "-"}})"}, "", of_board + '.'},
        {{.output = R"({"quorbv": "2.4.19", "bindings": {}})"}, "", of_board + '.'},
        {{.output = installed}, "", of_maker},
        {{.output = installed}, "tools:quorbv:2.4.20\nbindings:c", of_maker},
        {{.output = installed}, "tools:quorbv:2.4.20\nbindings:c:2.x", of_maker},
        {{.output = installed}, "tools:quorbv:2.4.20\nbindings:c:2.1.9\nbindings:java:2.1.9", of_maker},
        {{.output = installed}, "tools:quorbv:2.4.20", of_board + '.'},
        {{.output = installed},
         "tools:quorbv:2.4.9\nbindings:c:2.1.9\n",
         "There are no updates available for the OXA Quorb."},
    };
    open_dialog();
    for (const auto &[run, list, text] : CASES) {
        board.set_run("update_qn_software_get_installed_versions.py", run);
        server.put("/latest_versions.txt", list);
        EXPECT_EQ(go_on(), text) << run.output << list;
    }
}

TEST_F(SoftwareUpdate, StartsNoFurtherStepAfterItIsClosed) {
    publish("2.4.19", {{"c", "2.1.10"}, {"shell", "2.1.10"}});
    for (const std::string name : {"c", "shell"})
        server.put("/bindings/" + name + "/quenlo_" + name + "_bindings_latest.zip", "package");
    const std::string install = "update_qn_software_install.sh", copy = "update_qn_software_copy_bindings.py";
    const auto count = [this](const std::string &script) {
        return std::ranges::count_if(board.calls("spawn_process"), [&](const simulated_oxa::Call &call) {
            return call.arguments.dump().find(script) != std::string::npos;
        });
    };
    for (const std::string &last : {install, copy}) {
        SCOPED_TRACE(last);
        for (const std::string &script : {install, copy})
            board.set_run(script, {.delay = std::chrono::seconds(script == last ? 2 : 0)});
        open_dialog();
        go_on();
        const auto installed = count(install), copied = count(copy), before = count(last);
        next->click();
        ASSERT_TRUE(soon([&] { return count(last) > before; }));
        const auto checks = count("get_installed_versions");
        dialog->close();
        EXPECT_TRUE(bench.wait_for([&] { return count("get_installed_versions") == checks + 1; }));
        EXPECT_TRUE(bench.wait_for([this] {
            return std::ranges::none_of(std::filesystem::directory_iterator(board.folder() / "tmp"),
                                        [](const auto &entry) { return entry.is_directory(); });
        })) << "the packages are still there";
        EXPECT_EQ(count(install), installed + 1);
        EXPECT_EQ(count(copy), copied + (last == copy));
    }
}

// The scripts run as root, so an invalid package must not change the board.
TEST(SoftwareUpdateScripts, KeepTheOldVersionIfThePackageIsInvalid) {
    BoardClient client;
    const oxa::ScriptRunner scripts(client.session);
    for (const std::string tool : {"apt-get", "dpkg", "make", "cpanm", "perl", "find", "cp", "rm", "pip", "gem", "npm"})
        client.board.write_file("/usr/bin/" + tool, "#!/bin/sh\necho " + tool + " $1 >>/var/log/calls\nexit 1\n", 0755);
    client.board.write_file("/tmp/package", "no package");
    for (const QString name : {"quorbv", "c", "csharp", "delphi", "java", "javascript", "matlab", "perl", "php",
                               "python", "ruby", "shell", "vbnet"}) {
        client.board.write_file("/var/log/calls", "");
        const auto result = scripts.execute("update_qn_software_install", {name, "/tmp", "/tmp/package"});
        EXPECT_EQ(result.exit_code, 1) << name.toStdString();
        EXPECT_EQ(client.board.read_file("/var/log/calls"), name == "quorbv" ? "dpkg --info\n" : "")
            << name.toStdString();
    }
    EXPECT_EQ(scripts.execute("update_qn_software_install", {"rust", "/tmp", "/tmp/package"}).exit_code, 0);
    EXPECT_EQ(scripts.execute("update_qn_software_install", {"c", "/tmp"}).exit_code, 1);
}

TEST(SoftwareUpdateScripts, InstallOneAtATime) {
    BoardClient client;
    const oxa::ScriptRunner scripts(client.session);
    client.board.write_file("/usr/bin/dpkg",
                            "#!/bin/sh\necho begin >>/var/log/calls\nsleep 0.5\necho end >>/var/log/calls\nexit 1\n",
                            0755);
    const auto install = [&] {
        EXPECT_EQ(scripts.execute("update_qn_software_install", {"quorbv", "/tmp", "/tmp/package"}).exit_code, 1);
    };
    std::thread first(install);
    install();
    first.join();
    EXPECT_EQ(client.board.read_file("/var/log/calls"), "begin\nend\nbegin\nend\n");
}

TEST(SoftwareUpdateScripts, ContinueAfterAFailedRemoval) {
    BoardClient client;
    const oxa::ScriptRunner scripts(client.session);
    client.board.write_file("/usr/bin/cpanm", "#!/bin/sh\nexit 1\n", 0755);
    client.board.write_file("/usr/bin/perl", "#!/bin/sh\necho perl $1 >>/var/log/calls\n", 0755);
    client.board.write_file("/usr/bin/make", "#!/bin/sh\necho make $1 >>/var/log/calls\n[ $1 != all ] || mkdir done\n",
                            0755);
    client.board.write_file("/tmp/package", pack({{"source/Makefile.PL", ""}, {"source/done/x", ""}}));
    const QString directory = scripts.run("update_qn_software_mkdtemp");
    EXPECT_EQ(scripts.execute("update_qn_software_install", {"perl", directory, "/tmp/package"}).exit_code, 0);
    EXPECT_EQ(client.board.read_file("/var/log/calls"), "perl Makefile.PL\nmake all\nmake all\nmake install\n");
}
