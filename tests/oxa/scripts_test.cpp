#include <gmock/gmock.h>

#include <fstream>
#include <thread>

#include <QProcess>

#include "oxa/board/script_runner.h"
#include "tests/oxa/board/board_client.h"
#include "tests/support/print_qt.h"

using namespace oxa;

TEST(Scripts, RestartAndEndTheBoard) {
    BoardClient client;
    for (const std::string command : {"bin/systemctl", "sbin/init", "sbin/halt"})
        client.board.write_file("/usr/" + command, "#!/bin/sh\necho " + command + " $* >>/var/log/calls\n", 0755);
    const ScriptRunner scripts(client.session);
    const struct {
        std::string image;
        QStringList arguments;
        std::string call; // of a command on the board
        QString error;
    } CASES[] = {{"1.14 (full)", {"1"}, "bin/systemctl reboot\n", ""},
                 {"1.14 (full)", {"2"}, "bin/systemctl poweroff\n", ""},
                 {"1.3 (full)", {"1"}, "sbin/init 6\n", ""},
                 {"1.3 (full)", {"2"}, "sbin/halt\n", ""},
                 {"1.14 (full)", {}, "", "Invalid number of arguments provided"},
                 {"1.14 (full)", {"3"}, "", "Unknown command"}};
    for (const auto &[image, arguments, call, error] : CASES) {
        client.board.write_file("/etc/qn_image_version", image);
        client.board.write_file("/var/log/calls", "");
        const ScriptResult result = scripts.execute("restart_reboot_shutdown_systemd", arguments);
        EXPECT_EQ(result.errors, error);
        EXPECT_EQ(result.exit_code, error.isEmpty() ? 0 : 1);
        EXPECT_TRUE(client.board.wait_for([&] { return client.board.read_file("/var/log/calls") == call; }))
            << call << client.board.read_file("/var/log/calls");
    }
}

// On Linux, file names may contain any bytes.
TEST(Scripts, TakeNamesThatAreNoText) {
    BoardClient client;
    const ScriptRunner scripts(client.session);
    client.board.write_file("/etc/qn_image_version", "1.14 (full)");
    for (const std::string name : {"gr\xC3\xBCn", "gr\xFCn"}) {
        client.board.write_file("/tmp/files/" + name + "_stdout.log", "");
        client.board.write_file("/tmp/files/" + name + "/file", "");
        client.board.write_file("/etc/openhab2/items/" + name + ".items", "");
    }
    EXPECT_EQ(scripts.run_packed("program_logs_list", {"/tmp/files"}).dump(), R"({"grün_stdout.log":0})");
    const auto listing = scripts.run_packed("walk", {"/tmp/files"});
    const auto files = listing.at("c");
    EXPECT_TRUE(files.size() == 2 && files.contains("grün") && files.contains("grün_stdout.log")) << files;
    EXPECT_EQ(listing.at("x"), 2);
    EXPECT_EQ(scripts.run_json("openhab_configs_list").at("items").dump(), R"(["grün.items"])");

    const std::string psutil = "/usr/lib/python3/dist-packages/psutil/__init__.py";
    client.board.write_file(psutil, client.board.read_file(psutil) +
                                        "\nPROCESSES = [(9, 'gr\\udcfcn', ['a', 'gr\\udcfcn'], 'root', 0, 0)]\n");
    const auto process = scripts.run_packed("overview", {"0.01"}).at("processes").at(0);
    EXPECT_EQ(process.at("name"), "gr\uFFFDn");
    EXPECT_EQ(process.at("cmd"), "a gr\uFFFDn");
}

// For example, databases create and remove journals all the time.
TEST(Scripts, SkipWhatAProgramRemovesMeanwhile) {
    BoardClient client;
    const ScriptRunner scripts(client.session);
    const std::string program = "/home/qn/programs/blink";
    client.board.write_file(program + "/bin/database", "x");
    std::jthread journals([place = client.board.folder() / (program + "/bin/").substr(1)](const std::stop_token &stop) {
        for (int i = 0; !stop.stop_requested(); i = (i + 1) % 100) {
            const std::filesystem::path name = place / std::to_string(i);
            std::ofstream(name) << std::string(10'000, 'x');
            std::filesystem::resize_file(name, i % 2);
            std::filesystem::remove(place / std::to_string((i + 50) % 100));
        }
    });
    for (int i = 0; i < 5; ++i) {
        EXPECT_TRUE(scripts.run_packed("walk", {QString::fromStdString(program)}).at("c").at("bin").contains("c"));
        const QString folder = scripts.run("export", {"blink"});
        EXPECT_NE(client.board.read_file(folder.toStdString() + "/archive.qnrqa"), "");
    }
    EXPECT_THROW(scripts.run("export", {"nothing"}), ScriptError);
}

// While files and folders are being packed, a program can replace them by links.
TEST(Scripts, ExportNoFilesOfOthers) {
    BoardClient client;
    const std::string program = "/home/qn/programs/blink", patches = "/usr/lib/python3/dist-packages/board_owners.py";
    client.board.write_file("/root/file", "secret");
    client.board.write_file(program + "/bin/deep/file", "mine");
    client.board.write_file(program + "/bin/file", "mine");
    client.board.write_file(patches, client.board.read_file(patches) + R"(
import tarfile
get_info = tarfile.TarFile.gettarinfo

def exchange(archive, path, name):
    info = get_info(archive, path, name)
    if name in ['programs/blink/bin/deep', 'programs/blink/bin/file']:
        os.rename(path, path + '.moved')
        os.symlink('/root' if info.isdir() else '/root/file', path)
    return info

tarfile.TarFile.gettarinfo = exchange
)");
    const QString folder = ScriptRunner(client.session).run("export", {"blink"});
    QProcess tar;
    tar.start("tar", {"xzOf", QString::fromStdString(client.board.folder()) + folder + "/archive.qnrqa"});
    tar.waitForFinished();
    const QByteArray contents = tar.readAllStandardOutput();
    EXPECT_TRUE(contents.startsWith('1') && !contents.contains("secret")) << contents.toStdString();
}

// A program of another user could otherwise make root change any file.
TEST(Scripts, FollowOnlySafeLinksAsRoot) {
    BoardClient client;
    const ScriptRunner scripts(client.session);
    const std::string patches = "/usr/lib/python3/dist-packages/board_owners.py", file = "/root/folder/file";
    const std::string unpatched = client.board.read_file(patches);
    const QStringList change{"/home/qn/link/file", "420", "511"}, deletion{R"(["/home/qn/link/file"])", "[]"};
    client.board.write_file(file, "old");
    client.board.write_file(file + ".new", "new");
    std::filesystem::create_symlink("/root/folder", client.board.folder() / "home/qn/link");

    client.board.write_file(patches, unpatched + R"(
import stat
lstat = os.lstat

def lstat_links_of_others(path):
    info = lstat(path)
    return os.stat_result(info[:4] + (1000,) + info[5:]) if stat.S_ISLNK(info.st_mode) else info

os.lstat = lstat_links_of_others
)");
    EXPECT_THAT(scripts.execute("replace_file", change).errors.toStdString(), testing::HasSubstr("another user"));
    EXPECT_THAT(scripts.execute("delete", deletion).errors.toStdString(), testing::HasSubstr("another user"));
    EXPECT_EQ(client.board.read_file(file), "old");

    client.board.write_file(patches, unpatched);
    EXPECT_EQ(scripts.execute("replace_file", change).exit_code, 0);
    EXPECT_EQ(client.board.read_file(file), "new");
    EXPECT_EQ(scripts.execute("delete", deletion).exit_code, 0);
    EXPECT_FALSE(std::filesystem::exists(client.board.folder() / file.substr(1)));
}

// Root may have moved one of openHAB's folders and left a link.
TEST(Scripts, GiveOpenHABItsFilesBack) {
    BoardClient client;
    client.board.write_file("/etc/qn_image_version", "1.14 (full)");
    client.board.write_file("/home/items/lamp.items", "");
    const std::filesystem::path items = client.board.folder() / "etc/openhab2/items";
    for (const char *target : {"/home/items", "/home/items/", "../../home/items//"}) {
        std::filesystem::remove_all(items);
        std::filesystem::create_symlink(target, items);
        client.board.write_file("/var/log/calls", "");
        ScriptRunner(client.session).run("openhab_set_configs_ownership");
        EXPECT_THAT(client.board.read_file("/var/log/calls"), testing::EndsWith("chown 110:110 lamp.items\n"))
            << target;
    }
}
