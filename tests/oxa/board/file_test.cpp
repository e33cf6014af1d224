#include "oxa/board/file.h"

#include <gmock/gmock.h>

#include <QDir>
#include <QTemporaryDir>
#include <QtTest>

#include "core/job.h"
#include "oxa/board/text.h"
#include "tests/oxa/board/board_client.h"
#include "tests/support/file_size_limit.h"
#include "tests/support/soon.h"

using namespace oxa;
using testing::ElementsAre;

namespace {

class BoardFiles : public testing::Test {
protected:
    ~BoardFiles() override {
        wait_for_jobs();
        EXPECT_TRUE(client.holds(0));
    }

    static QByteArray content(int size) {
        QByteArray bytes(size, '\0');
        for (int i = 0; i < size; i++)
            bytes[i] = char(i * 31 + i / 256);
        return bytes;
    }

    QByteArray read_local() const {
        QFile file(local);
        file.open(QIODevice::ReadOnly);
        return file.readAll();
    }
    void write_local(const QByteArray &bytes) const { ASSERT_EQ(replace_file(local, bytes), std::nullopt); }

    BoardClient client;
    const Session &session = client.session;
    const QTemporaryDir folder;
    const QString local = folder.path() + "/file";
};

} // namespace

TEST_F(BoardFiles, CopyTextsOfAnyLength) {
    for (const int length : {0, 1, 58, 59, 63, 64, 500}) {
        const QString text = QString(length, 'x');
        EXPECT_EQ(text_of(on_board(session, text)), text) << length;
    }
    const QString split_characters = QString("ä€𝄞").repeated(50);
    EXPECT_EQ(readable_texts_of(on_board(session, QStringList{"", split_characters, "b"})),
              QStringList({"", split_characters, "b"}));
    EXPECT_EQ(text_of(on_board(session, QString::fromLatin1("ab\0cd", 5))), "ab") << "the protocol can't carry more";

    const Object broken = session.get("", &QuorbOXA::allocate_string, 2, "\xff");
    EXPECT_EQ(failure_of([&] { text_of(broken); }),
              "String object " + std::to_string(broken.id()) + " is not UTF-8 encoded");
    EXPECT_EQ(readable_text_of(broken), QString(QChar::ReplacementCharacter));
}

TEST_F(BoardFiles, CopyDataOfAnyLength) {
    for (const int length : {0, 1, 60, 61, 62, 3000, 3001, 3050, 3051, 7000}) {
        const QByteArray bytes = content(length);
        File::create(session, "/tmp/data", 0640, USER).write(bytes);
        EXPECT_EQ(QByteArray::fromStdString(client.board.read_file("/tmp/data")), bytes) << length;
        EXPECT_EQ(read_file(session, "/tmp/data"), bytes) << length;
        EXPECT_EQ(read_file(session, "/tmp/data", 3000), bytes.left(3000)) << length;
    }
    const File file = File::open(session, "/tmp/data");
    const FileInfo info = file.info();
    EXPECT_EQ(std::tuple(info.type, info.permissions, info.owner, info.group, info.length),
              std::tuple(QuorbOXA::FILE_TYPE_REGULAR, 0640, 1000u, 1000u, 7000));
    EXPECT_EQ(file.seek(-10, QuorbOXA::FILE_ORIGIN_END), 6990);
    EXPECT_EQ(file.read(100), content(7000).right(10));
}

TEST_F(BoardFiles, ReportAFullDisk) {
    client.board.set_free_space(5000);
    EXPECT_THROW(write_draft(session, "/tmp/data", content(7000)), FileError);
    client.board.set_free_space(1 << 20);
    // The board confirms only the last of fifty packets.
    client.board.fail("write_file_unchecked", {.error_code = QuorbOXA::ERROR_CODE_NO_FREE_SPACE}, 20);
    EXPECT_EQ(failure_of([&] { write_draft(session, "/tmp/data", content(7000)); }),
              "Only 6939 of 7000 bytes have arrived");
}

TEST_F(BoardFiles, ContinueAfterAPartialWrite) {
    std::string taken;
    std::atomic<int> room = 10;
    SimulatedDevice &device = client.board.device();
    device.answer("write_file_async", [&](const json &arguments) {
        const int length = std::min<int>(room, arguments["length_to_write"]);
        for (int i = 0; i < length; i++)
            taken += char(arguments["buffer"][i].get<int>());
        device.callback("CALLBACK_ASYNC_FILE_WRITE", {arguments["file_id"], 0, length});
    });
    const File file = File::create(session, "/tmp/data", 0644);
    file.write("It comes in pieces of ten.");
    EXPECT_EQ(taken, "It comes in pieces of ten.");
    room = 0;
    EXPECT_EQ(failure_of([&] { file.write("x"); }),
              "Could not write to file object " + std::to_string(file.id()) + ": E_UNKNOWN_ERROR (1)");
}

// The user could edit the incomplete text and write it back.
TEST_F(BoardFiles, RefuseAnIncompleteRead) {
    client.board.write_file("/tmp/text", "all of it");
    SimulatedDevice &device = client.board.device();
    device.answer("read_file_async", [&](const json &arguments) {
        device.callback("CALLBACK_ASYNC_FILE_READ", {arguments["file_id"], 0, Bytes(), 0});
    });
    EXPECT_EQ(failure_of([&] { read_text_file(session, "/tmp/text"); }), "Only 0 of 9 bytes have arrived");
}

TEST_F(BoardFiles, ReportWhichStepFailed) {
    client.board.write_file("/tmp/text", "grün");
    client.board.write_file("/tmp/bytes", "\xff");
    EXPECT_EQ(read_text_file(session, "/tmp/text"), "grün");
    using StepAndCode = std::pair<std::string, int>;
    const auto error_of = [&](const QString &path) -> StepAndCode {
        try {
            read_text_file(session, path);
        } catch (const FileError &error) {
            return {error.step, error.code};
        }
        return {};
    };
    EXPECT_EQ(error_of("/tmp/nothing"), StepAndCode("opening", QuorbOXA::ERROR_CODE_DOES_NOT_EXIST));
    EXPECT_EQ(error_of("/tmp/bytes"), StepAndCode("decoding", 0));
    client.board.fail("read_file_async", {.error_code = QuorbOXA::ERROR_CODE_INTERRUPTED});
    EXPECT_EQ(error_of("/tmp/text"), StepAndCode("reading", QuorbOXA::ERROR_CODE_INTERRUPTED));
}

TEST_F(BoardFiles, UploadAndDownloadFiles) {
    for (const int length : {0, 10'000'001}) {
        std::vector<qint64> up, down;
        write_local(content(length));
        upload(local, File::create(session, "/tmp/copy", 0755), [&](qint64 done) { up.push_back(done); });
        write_local("old");
        download(File::open(session, "/tmp/copy"), local, [&](qint64 done) { down.push_back(done); });
        EXPECT_TRUE(read_local() == content(length)) << length;
        for (const auto &progress : {up, down}) {
            EXPECT_TRUE(std::is_sorted(progress.begin(), progress.end()));
            EXPECT_EQ(progress.back(), length);
            EXPECT_LE(progress.size(), length / 102'400 + 3);
        }
        EXPECT_TRUE(QFileInfo(local).isExecutable());
    }
    client.board.write_file("/tmp/plain", "x", 0640);
    download(File::open(session, "/tmp/plain"), local);
    EXPECT_FALSE(QFileInfo(local).isExecutable());
}

// A program may have hundreds of files, and the link may be slow.
TEST_F(BoardFiles, CopyASmallFileWithFewRequests) {
    const auto count = [&] {
        return std::ranges::count_if(client.board.calls(),
                                     [](const auto &call) { return call.function != "release_object_unchecked"; });
    };
    write_local("x");
    const auto before = count();
    upload(local, File::create(session, "/tmp/copy", 0644));
    EXPECT_LE(count() - before, 4);
    download(File::open(session, "/tmp/copy"), local);
    EXPECT_LE(count() - before, 8);
}

TEST_F(BoardFiles, KeepTheOldFileAfterAFailedCopy) {
    write_local("old");
    const QString missing = folder.path() + "/missing";
    client.board.write_file("/tmp/data", std::string(300'000, 'x'));
    EXPECT_EQ(failure_of([&] { upload(missing, File::create(session, "/tmp/new", 0644)); }),
              "Could not open source file " + missing.toStdString() + ": No such file or directory");
    client.board.set_free_space(0);
    EXPECT_THAT(failure_of([&] { upload(local, File::create(session, "/tmp/new", 0644)); }),
                testing::MatchesRegex("Could not write to target file /tmp/new: .*E_NO_FREE_SPACE \\(130\\)"));
    EXPECT_EQ(failure_of([&] { download(File::open(session, "/tmp/data"), missing + "/x"); }),
              "Could not open target file " + missing.toStdString() + "/x: No such file or directory");

    const auto shrink = [&](qint64) { client.board.write_file("/tmp/data", std::string(9000, 'x')); };
    EXPECT_EQ(failure_of([&] { download(File::open(session, "/tmp/data"), local, shrink); }),
              "Could not read from source file /tmp/data: The file has become shorter");
    EXPECT_EQ(read_local(), "old");
    {
        const FileSizeLimit limit(1000);
        EXPECT_EQ(failure_of([&] { download(File::open(session, "/tmp/data"), local); }),
                  "Could not write to target file " + local.toStdString() + ": File too large");
    }
    EXPECT_EQ(read_local(), "old");
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList("file"));
}

TEST_F(BoardFiles, LeaveNoPartOfAStoppedDownload) {
    write_local("old");
    client.board.write_file("/tmp/data", std::string(1'000'000, 'x'));
    client.board.set_read_pause(1ms);
    QObject context;
    std::stop_source job;
    bool told = false;
    job = run_job(
        &context,
        [&, progress = in_gui_thread(&context, [&](qint64) { job.request_stop(); })] {
            download(File::open(session, "/tmp/data"), local, progress);
        },
        [&] { told = true; }, [&] { told = true; });
    EXPECT_TRUE(soon([&] { return job.stop_requested(); }));
    wait_for_jobs();
    EXPECT_FALSE(told);
    EXPECT_EQ(read_local(), "old");
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList("file"));
    EXPECT_LT(client.board.calls("read_file_async").size(), 300);
}

TEST_F(BoardFiles, ListAndCreateDirectories) {
    create_directory(session, "/home/qn/a/b", 0755, USER);
    client.board.write_file("/home/qn/a/file", "");
    client.connection.set_timeout(0.5);
    client.board.fail("get_next_directory_entry", {.no_answer = true});
    std::vector<std::pair<QString, int>> entries;
    for (const auto &[name, type] : list_directory(session.fresh(), "/home/qn/a"))
        entries.emplace_back(name, type);
    EXPECT_THAT(entries, ElementsAre(std::pair(QString("b"), QuorbOXA::DIRECTORY_ENTRY_TYPE_DIRECTORY),
                                     std::pair(QString("file"), QuorbOXA::DIRECTORY_ENTRY_TYPE_REGULAR)));
    EXPECT_EQ(failure_of([&] { list_directory(session, "/nowhere"); }),
              "Could not open directory object: E_DOES_NOT_EXIST (133)");
}

TEST_F(BoardFiles, ReportWhenAPipeIsReadable) {
    const File pipe(session.get("", &QuorbOXA::create_pipe, 3, 0));
    EXPECT_EQ(pipe.info().type, QuorbOXA::FILE_TYPE_PIPE);
    EXPECT_EQ(pipe.read(100), "");
    QObject context;
    bool told = false;
    const auto listener = pipe.on_change(&context, [&] { told = true; });
    pipe.set_events(QuorbOXA::FILE_EVENT_READABLE);
    pipe.write("line\n");
    EXPECT_TRUE(soon([&] { return told; }));
    EXPECT_EQ(pipe.read(100), "line\n");
}
