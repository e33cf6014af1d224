#include "oxa/board/file_changes.h"

#include <gmock/gmock.h>

#include "tests/oxa/board/board_client.h"

using namespace oxa;
namespace fs = std::filesystem;

namespace {

class FileChanges : public testing::Test {
protected:
    // Returns the step that failed, or an empty text.
    std::string write(const QByteArray &data) {
        try {
            write_file(client.session, scripts, "/etc/x.conf", data, 0700);
        } catch (const FileError &error) {
            return error.step;
        }
        return {};
    }
    int permissions() const { return int(fs::status(client.board.folder() / "etc/x.conf").permissions()); }
    bool has_draft() const { return fs::exists(client.board.folder() / "etc/x.conf.new"); }

    BoardClient client;
    const ScriptRunner scripts{client.session};
};

} // namespace

TEST_F(FileChanges, ReplaceAFileAtomically) {
    EXPECT_EQ(write("new"), "");
    EXPECT_EQ(client.board.read_file("/etc/x.conf"), "new");
    EXPECT_EQ(permissions(), 0700);

    client.board.write_file("/etc/x.conf", "old", 0640);
    EXPECT_EQ(write("newer"), "");
    EXPECT_EQ(client.board.read_file("/etc/x.conf"), "newer");
    EXPECT_EQ(permissions(), 0640);
}

TEST_F(FileChanges, KeepTheOldFileAfterAFailure) {
    client.board.write_file("/etc/x.conf", "old");
    client.board.fail("open_file", {.error_code = QuorbOXA::ERROR_CODE_ACCESS_DENIED, .about = "/etc/x.conf.new"});
    EXPECT_EQ(write("new"), "opening");
    client.board.fail("write_file_unchecked", {.error_code = QuorbOXA::ERROR_CODE_NO_FREE_SPACE});
    EXPECT_EQ(write(QByteArray(100, 'x')), "writing");
    client.board.set_run("replace_file.py", {.exit_code = 3, .errors = "no"});
    EXPECT_EQ(write("new"), "writing");
    EXPECT_EQ(client.board.read_file("/etc/x.conf"), "old");
    EXPECT_FALSE(has_draft());
}

// In a folder that others may write to, they could create such a link.
TEST_F(FileChanges, ReplaceASymlinkAtTheDraftsPath) {
    client.board.write_file("/etc/shadow", "secret", 0640);
    fs::create_symlink("shadow", client.board.folder() / "etc/x.conf.new");
    EXPECT_EQ(write("new"), "");
    EXPECT_EQ(client.board.read_file("/etc/x.conf"), "new");
    fs::create_symlink("shadow", client.board.folder() / "etc/x.conf.new");
    EXPECT_NE(scripts.execute("replace_file", {"/etc/x.conf", "420", "511"}).exit_code, 0);
    EXPECT_EQ(client.board.read_file("/etc/x.conf"), "new");
    EXPECT_EQ(client.board.read_file("/etc/shadow"), "secret");
}

TEST_F(FileChanges, FollowASymlinkAtTheFilesPath) {
    client.board.write_file("/home/qn/checkout/x.conf", "old", 0664);
    fs::create_symlink("../home/qn/checkout/x.conf", client.board.folder() / "etc/x.conf");
    EXPECT_EQ(write("new"), "");
    EXPECT_TRUE(fs::is_symlink(client.board.folder() / "etc/x.conf"));
    EXPECT_EQ(client.board.read_file("/home/qn/checkout/x.conf"), "new");
    EXPECT_EQ(permissions(), 0664);
    EXPECT_FALSE(has_draft());
}

// The owner of a folder behind a link can replace this folder at any moment.
TEST_F(FileChanges, IgnoreAFolderExchangedMeanwhile) {
    client.board.write_file("/home/qn/checkout/x.conf", "old", 06755);
    client.board.write_file("/root/x.conf", "secret");
    fs::create_symlink("../home/qn/checkout/x.conf", client.board.folder() / "etc/x.conf");
    const std::string patches = "/usr/lib/python3/dist-packages/board_owners.py";
    client.board.write_file(patches, client.board.read_file(patches) + R"(
sync = os.fsync

def exchange(descriptor):
    sync(descriptor)
    os.rename('/home/qn/checkout', '/home/qn/moved')
    os.rename('/root', '/home/qn/checkout')

os.fsync = exchange
)");
    EXPECT_EQ(write("new"), "");
    EXPECT_EQ(client.board.read_file("/home/qn/checkout/x.conf"), "secret");
    EXPECT_EQ(client.board.read_file("/home/qn/moved/x.conf"), "new");
    EXPECT_EQ(fs::status(client.board.folder() / "home/qn/moved/x.conf").permissions(), fs::perms(0755))
        << "no program that runs as its owner";
}

TEST_F(FileChanges, RemoveManyFilesAndIgnoreMissingOnes) {
    QStringList files{"/tmp/files/none"};
    for (int i = 0; i < 250; ++i) {
        files += QString("/tmp/files/\"ä\" %1").arg(i);
        client.board.write_file(files.last().toStdString(), "");
    }
    client.board.write_file("/tmp/files/full/of/others", "");
    remove_files(scripts, files, {"/tmp/files/full"});
    EXPECT_TRUE(fs::is_empty(client.board.folder() / "tmp/files"));
}
