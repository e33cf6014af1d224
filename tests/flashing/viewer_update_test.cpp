#include "flashing/viewer_update.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <QMessageBox>
#include <QPushButton>
#include <QtTest>

#include "core/file_writing.h"
#include "flashing/firmware_download.h"
#include "tests/flashing/maker_address.h"
#include "tests/support/print_qt.h"
#include "tests/support/soon.h"

namespace {

class ViewerUpdate : public testing::Test {
protected:
    // Runs a task until it ends, and gives the same answer to all questions. Returns the texts of all message boxes.
    QStringList run(const std::function<TaskReport(FlashTask &)> &work, QMessageBox::StandardButton answer = {}) {
        bool ended = false;
        tasks.run(work, [&](bool) { ended = true; });
        QStringList messages;
        const auto take = [&] {
            for (auto *box : window.findChildren<QMessageBox *>()) {
                messages += box->text();
                if (answer)
                    box->button(answer)->click();
                delete box;
            }
            return ended;
        };
        EXPECT_TRUE(soon(take));
        take();
        return messages;
    }

    DownloadServer server;
    const MakerAddress address{server};
    const QString host = QString::fromStdString(server.address());
    QWidget window;
    FlashTasks tasks{&window};
};

} // namespace

TEST_F(ViewerUpdate, MatchesTheInstalledPackageType) {
    const auto get_url = [this](const std::optional<QString> &type, QMessageBox::StandardButton answer = {}) {
        auto package = std::make_shared<ViewerPackage>();
        const QStringList asked = run(
            [=](FlashTask &task) {
                *package = get_quorbv_download_url(task, type, {2, 4, 21});
                return TaskReport{};
            },
            answer);
        return asked.join("") + package->url.toString().remove(host) + " " + package->version;
    };
    EXPECT_EQ(get_url("exe"), "/tools/quorbv/windows/quorbv_windows_2_4_21.exe 2.4.21");
    EXPECT_EQ(get_url("dmg"), "/tools/quorbv/macos/quorbv_macos_2_4_21.dmg 2.4.21");
    EXPECT_EQ(get_url("deb"), "/tools/quorbv/linux/quorbv-2.4.21_all.deb 2.4.21");
    EXPECT_EQ(get_url({}), "/Quenlo/quorbv/archive/v2.4.21.zip 2.4.21");

    const QString package = "/cgit/aur.git/snapshot/quorbv.tar.gz",
                  failed = "Could not query AUR package version. Download anyway?",
                  differs = "AUR package version was 2.4.19, but expected was 2.4.21. Download anyway?";
    EXPECT_EQ(get_url("aur", QMessageBox::Yes), failed + package + " 2.4.21");
    EXPECT_EQ(get_url("aur", QMessageBox::No), failed + " ");
    const std::string query = "/rpc/?v=5&type=info&arg[]=quorbv";
    server.put(query,
               R"({"results": [{"Name": "other", "Version": "1-1"}, {"Name": "quorbv", "Version": "2.4.19-3"}]})");
    EXPECT_EQ(get_url("aur", QMessageBox::Yes), differs + package + " 2.4.19");
    EXPECT_EQ(get_url("aur", QMessageBox::No), differs + " ");
    server.put(query, R"({"results": [{"Name": "quorbv", "Version": "2.4.21-1"}]})");
    EXPECT_EQ(get_url("aur"), package + " 2.4.21");
}

TEST_F(ViewerUpdate, IsRenamedWhenTheDownloadIsComplete) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("quorbv.deb");
    const auto download = [&] {
        return run([&, url = QUrl(host + "/quorbv.deb")](FlashTask &task) {
            download_to_file(task, url, "Quorb Viewer 2.4.21", file);
            return TaskReport{"", "Done"};
        });
    };
    const auto files = [&] { return QDir(folder.path()).entryList(QDir::Files); };

    for (const std::string answer :
         {"HTTP/1.1 500 Broken\r\n\r\n", "HTTP/1.1 200 OK\r\nContent-Length: 99\r\n\r\nhalf"}) {
        server.answer("/quorbv.deb", {answer});
        EXPECT_EQ(download().join("").left(39), "Failed to download Quorb Viewer 2.4.21.");
        EXPECT_EQ(files(), QStringList());
    }
    server.answer("/quorbv.deb", {"HTTP/1.1 302 Found\r\nLocation: /moved.deb\r\nContent-Length: 4\r\n\r\ngone"});
    server.put("/moved.deb", "package");
    EXPECT_EQ(download(), QStringList());
    EXPECT_EQ(files(), QStringList("quorbv.deb"));

    server.answer("/quorbv.deb", {""}); // no answer, until the user cancels
    bool ended = false;
    tasks.run(
        [&, url = QUrl(host + "/quorbv.deb")](FlashTask &task) {
            download_to_file(task, url, "Quorb Viewer 2.4.21", file);
            return TaskReport{};
        },
        [&](bool done) { ended = !done; });
    EXPECT_TRUE(soon([&] { return files().size() == 2; }));
    for (auto *dialog : window.findChildren<ProgressDialog *>())
        dialog->findChild<QPushButton *>()->click();
    EXPECT_TRUE(ended);
    EXPECT_TRUE(soon([&] { return files().size() == 1; }));
    QFile package(file);
    package.open(QFile::ReadOnly);
    EXPECT_EQ(package.readAll(), "package");
}

// Simulated by a file size limit. Like a full disk, it lets the last write succeed partially.
TEST_F(ViewerUpdate, ReportsAFullDisk) {
    survive_write_errors();
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit small{100'001, before.rlim_max};
    const QTemporaryDir folder;
    server.put("/quorbv.deb", std::string(1'000'000, 'x'));

    setrlimit(RLIMIT_FSIZE, &small);
    const QStringList messages = run([&, url = QUrl(host + "/quorbv.deb")](FlashTask &task) {
        download_to_file(task, url, "Quorb Viewer 2.4.21", folder.filePath("quorbv.deb"));
        return TaskReport{};
    });
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_TRUE(messages.join("").endsWith("File too large")) << messages.join("").toStdString();
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList());
}
