#include "oxa/programs/archive/program_archive.h"

#include <algorithm>
#include <fstream>

#include <archive.h>
#include <archive_entry.h>
#include <gmock/gmock.h>
#include <zlib.h>

#include <QFile>
#include <QFileDialog>
#include <QLineEdit>
#include <QProgressBar>
#include <QProgressDialog>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTreeWidget>

#include "oxa/board/script_runner.h"
#include "oxa/programs/program_texts.h"
#include "tests/oxa/board/board_client.h"
#include "tests/oxa/tab_of_board.h"

using namespace oxa;
namespace fs = std::filesystem;
using namespace std::chrono_literals;

namespace {

struct Member {
    std::string name, content = {}; // or the target of a link
    enum Type { file, link, hard_link, directory, device, pipe } type = file;
    int mode = 0644;
};
const Member VERSION{"qnrqa-version", "1"};

std::string pack(const std::vector<Member> &members, bool compress = true) {
    const std::unique_ptr<struct archive, decltype(&archive_write_free)> archive(archive_write_new(),
                                                                                 archive_write_free);
    std::string packed(1 << 23, 0);
    size_t size = 0;
    if (compress)
        archive_write_add_filter_gzip(archive.get());
    archive_write_set_format_pax_restricted(archive.get());
    archive_write_open_memory(archive.get(), packed.data(), packed.size(), &size);
    for (const Member &member : members) {
        const std::unique_ptr<archive_entry, decltype(&archive_entry_free)> entry(archive_entry_new(),
                                                                                  archive_entry_free);
        archive_entry_set_pathname(entry.get(), member.name.c_str());
        archive_entry_set_mode(entry.get(), mode_t(member.mode));
        archive_entry_set_uid(entry.get(), 1000);
        archive_entry_set_gid(entry.get(), 1000);
        archive_entry_set_mtime(entry.get(), 1'000'000'000, 0);
        constexpr int TYPES[] = {AE_IFREG, AE_IFLNK, AE_IFREG, AE_IFDIR, AE_IFCHR, AE_IFIFO};
        archive_entry_set_filetype(entry.get(), TYPES[member.type]);
        if (member.type == Member::link)
            archive_entry_set_symlink(entry.get(), member.content.c_str());
        else if (member.type == Member::hard_link)
            archive_entry_set_hardlink(entry.get(), member.content.c_str());
        const size_t length = member.type == Member::file ? member.content.size() : 0;
        archive_entry_set_size(entry.get(), la_int64_t(length));
        EXPECT_EQ(archive_write_header(archive.get(), entry.get()), ARCHIVE_OK) << member.name;
        archive_write_data(archive.get(), member.content.data(), length);
    }
    archive_write_close(archive.get());
    packed.resize(size);
    return packed;
}

void write_local(const QString &path, const std::string &content) {
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(content.data(), qint64(content.size()));
}

std::string read(const fs::path &path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Returns the names in a directory of the board that begin with start.
std::vector<std::string> names_in(const simulated_oxa::Board &board, const std::string &directory,
                                  const std::string &start) {
    std::vector<std::string> found;
    std::error_code none;
    for (const auto &entry : fs::directory_iterator(board.folder() / directory, none)) {
        if (const std::string name = entry.path().filename(); name.starts_with(start))
            found.push_back(name);
    }
    return found;
}

} // namespace

TEST(ProgramArchives, ListTheirPrograms) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.qnrqa");
    write_local(path, pack({{"programs/abc/bin/program.conf", "custom.name = wrong\n"},
                            {"programs/abc/bin/\xC3\xA4", "x"},
                            {"programs/abc/program.conf", "executable = x\n"
                                                          "custom.name = \\u00e4 \\\\n \\U0001f600\n"
                                                          "custom.name = \\q\n"
                                                          "custom.language = python\n"
                                                          "custom.first_upload = 12\n"
                                                          "custom.first_upload_x = 13\n"},
                            {"programs/empty/program.conf", "custom.name = \xE4\ncustom.language = klingon\n"},
                            {"programs/program.conf", "custom.name = wrong\n"},
                            {"programs/long/program.conf", "custom.name = " + std::string(1'000'000, 'x') + '\n'},
                            {"programs/" + std::string(1000, 'x') + "/program.conf", ""},
                            VERSION}));
    std::vector<ListedProgram> programs = read_program_archive(path);
    ASSERT_EQ(programs.size(), 3);
    EXPECT_EQ(programs[0].identifier, "abc");
    EXPECT_EQ(programs[0].options.text("name"), QString::fromUtf8("\xC3\xA4 \\n \xF0\x9F\x98\x80"));
    EXPECT_EQ(programs[0].options.text("language"), "python");
    EXPECT_EQ(programs[0].options.number("first_upload"), 12);
    EXPECT_EQ(programs[1].identifier, "empty");
    EXPECT_EQ(programs[1].options.text("name", "<unknown>"), "<unknown>");
    EXPECT_EQ(programs[1].options.text("language", "<unknown>"), "<unknown>");
    EXPECT_EQ(programs[2].options.text("name").size(), 256);
}

TEST(ProgramArchives, AreRefusedIfInvalid) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.qnrqa");
    const Member program{"programs/abc/program.conf", "custom.name = x\n"};
    const std::string whole = pack({VERSION, {"programs/abc/bin/data", std::string(300'000, 'a')}, program});
    const std::pair<std::string, std::string> CASES[] = {
        {pack({{"qnrqa-version", "2"}, program}), "Unknown qnrqa-version 2"},
        {pack({{"qnrqa-version", "1\n"}, program}), "Unknown qnrqa-version 1\n"},
        {pack({program}), "Could not extract qnrqa-version:\n\n"},
        {pack({VERSION, {program.name, std::string((1 << 20) + 1, '\n')}}),
         "Could not extract programs/abc/program.conf:\n\n"},
        {pack({VERSION, program}, false), "Could not open archive:\n\n"},
        {whole.substr(0, whole.size() / 2), "Could not open archive:\n\n"},
        {"no archive", "Could not open archive:\n\n"}};
    for (const auto &[content, error] : CASES) {
        write_local(path, content);
        EXPECT_THAT(failure_of([&] { read_program_archive(path); }), testing::StartsWith(error));
    }
    EXPECT_THAT(failure_of([&] { read_program_archive(folder.filePath("none")); }),
                testing::StartsWith("Could not open archive:\n\n"));

    // A damaged header in the middle would otherwise hide its program.
    std::string damaged = pack({VERSION, program, {"programs/xyz/program.conf", ""}}, false);
    damaged[damaged.find(program.name)] = 'x';
    const gzFile file = gzopen(qPrintable(path), "w");
    gzwrite(file, damaged.data(), unsigned(damaged.size()));
    gzclose(file);
    EXPECT_EQ(failure_of([&] { read_program_archive(path); }), "Could not open archive:\n\nDamaged tar archive");
}

TEST(ListedPrograms, EndTheSessionIfTheBoardHasRestarted) {
    BoardClient client;
    EXPECT_EQ(list_programs(client.session).size(), 3);
    client.board.reboot();
    ASSERT_TRUE(client.board.wait_for([&] { return failure_of([&] { client.device.get_identity(); }).empty(); }));
    EXPECT_FALSE(client.session.has_ended());
    EXPECT_THROW(list_programs(client.session), SessionEnded);
    EXPECT_TRUE(client.session.has_ended());
}

namespace {

// Runs the script that unpacks an archive on the board, as root.
struct Extraction : testing::Test {
    ScriptResult extract(const std::vector<Member> &members, const QStringList &identifiers = {"abc"}) {
        const std::string directory = "/tmp/qnrqa-import-" + std::to_string(++count);
        client.board.write_file(directory + "/archive.qnrqa", pack(members));
        return scripts.execute("import_extract", QStringList{QString::fromStdString(directory)} + identifiers);
    }
    fs::path extracted() const {
        return client.board.folder() / "home/qn/extracted-qnrqa-import-" += std::to_string(count) + "/programs";
    }
    // Waits until the daemon runs: before that, the job is still running, even if its file is already removed.
    bool boot() {
        client.board.reboot();
        return client.board.wait_for([&] {
            return !fs::exists(job()) &&
                   client.connection.get_connection_state() == IPConnection::CONNECTION_STATE_CONNECTED;
        });
    }
    fs::path job() const { return client.board.folder() / "etc/init.d/oxaapid-program-import"; }
    fs::path program(const std::string &name) const { return client.board.folder() / "home/qn/programs" / name; }

    BoardClient client;
    const ScriptRunner scripts{client.session};
    int count = 0;
};

} // namespace

TEST_F(Extraction, NeverWritesOutsideItsFolder) {
    const fs::path root = client.board.folder();
    client.board.write_file("/etc/secret", "secret");
    const std::vector<Member> CASES[] = {
        {VERSION, {"programs/abc/out", "/etc", Member::link}, {"programs/abc/out/evil", "x"}},
        {VERSION, {"programs/abc/out", "/etc", Member::link}, {"programs/abc/out/evil", "x", Member::link}},
        {VERSION, {"programs/abc/evil", "/etc/evil", Member::link}, {"programs/abc/evil", "x"}},
        {VERSION, {"programs/abc/x", "x"}, {"programs/abc/secret", "/etc/secret", Member::hard_link}},
        {VERSION, {"programs/abc/x", "x"}, {"programs/abc/secret", "../../../../../etc/secret", Member::hard_link}}};
    for (const auto &members : CASES) {
        const ScriptResult result = extract(members);
        EXPECT_EQ(result.exit_code, 6) << members.back().name;
        EXPECT_NE(result.errors, "");
        EXPECT_FALSE(fs::exists(root / "etc/evil") || fs::exists(job()));
    }

    const ScriptResult result = extract({VERSION,
                                         {"programs/abc/../../../evil", "x"},
                                         {"/home/qn/evil", "x"},
                                         {"programs/abc/../other/x", "x"},
                                         {"programs/abc/tool", "x", Member::file, 06755},
                                         {"programs/abc/device", "", Member::device},
                                         {"programs/abc/pipe", "", Member::pipe},
                                         {"programs/other/x", "x"}});
    EXPECT_EQ(result.exit_code, 0) << result.errors.toStdString();
    std::vector<std::string> names;
    for (const auto &entry : fs::recursive_directory_iterator(extracted()))
        names.push_back(entry.path().lexically_relative(extracted()));
    std::ranges::sort(names);
    EXPECT_EQ(names, (std::vector<std::string>{"abc", "abc/tool"}));
    EXPECT_EQ(fs::status(extracted() / "abc/tool").permissions(), fs::perms(0755));
    EXPECT_FALSE(fs::exists(root / "home/qn/evil") || fs::exists(root / "home/evil"));
}

// The user owns the parent folder, so one of the user's programs could replace the new folder in time.
TEST_F(Extraction, DetectsASymlinkInPlaceOfItsFolder) {
    const std::string patches = "/usr/lib/python3/dist-packages/board_owners.py";
    client.board.write_file(patches, client.board.read_file(patches) + R"(
make_directory = os.mkdir

def mkdir(path, *arguments):
    make_directory(path, *arguments)
    if path.startswith('/home/qn/extracted-'):
        os.rmdir(path)
        os.symlink('/etc', path)

os.mkdir = mkdir
)");
    const ScriptResult result = extract({VERSION, {"programs/abc/program.conf", ""}});
    EXPECT_EQ(result.exit_code, 6);
    EXPECT_FALSE(fs::exists(client.board.folder() / "etc/programs") || fs::exists(job()));
}

TEST_F(Extraction, KeepsPermissionsAndLinks) {
    const ScriptResult result = extract({VERSION,
                                         {"programs/other/data", "shared"},
                                         {"programs/abc", "", Member::directory, 0700},
                                         {"programs/abc/bin", "", Member::directory, 0750},
                                         {"programs/abc/bin/\xC3\xA4", "x", Member::file, 0700},
                                         {"programs/abc/bin/again", "programs/abc/bin/\xC3\xA4", Member::hard_link},
                                         {"programs/abc/bin/data", "programs/other/data", Member::hard_link},
                                         {"programs/abc/bin/python", "/usr/bin/python3", Member::link}});
    EXPECT_EQ(result.exit_code, 0) << result.errors.toStdString();
    ASSERT_TRUE(boot());
    const fs::path bin = program("abc") / "bin";
    EXPECT_EQ(fs::status(bin).permissions(), fs::perms(0750));
    EXPECT_EQ(fs::status(bin / "\xC3\xA4").permissions(), fs::perms(0700));
    EXPECT_TRUE(fs::equivalent(bin / "again", bin / "\xC3\xA4"));
    EXPECT_EQ(client.board.read_file("/home/qn/programs/abc/bin/data"), "shared");
    EXPECT_EQ(fs::read_symlink(bin / "python"), "/usr/bin/python3");
    EXPECT_FALSE(fs::exists(program("other")));
}

TEST_F(Extraction, RefusesOtherVersionsAndPrograms) {
    const Member program{"programs/abc/program.conf", ""};
    const struct {
        std::vector<Member> members;
        QStringList identifiers;
        int exit_code;
        QString error;
    } CASES[] = {{{{"qnrqa-version", "2"}, program}, {"abc"}, 6, "Unknown qnrqa-version 2"},
                 {{program}, {"abc"}, 6, "Could not extract qnrqa-version: "},
                 {{VERSION, program}, {"abc", "missing"}, 6, "Program missing is not in the archive"},
                 {{VERSION, program}, {}, 2, "Missing parameters"},
                 {{VERSION, program}, {"abc", "abc\n"}, 6, "Invalid program identifier abc"},
                 {{VERSION, program}, {"abc;reboot"}, 6, "Invalid program identifier abc;reboot"},
                 {{VERSION, program}, {"../abc"}, 6, "Invalid program identifier ../abc"}};
    for (const auto &[members, identifiers, exit_code, error] : CASES) {
        const ScriptResult result = extract(members, identifiers);
        EXPECT_EQ(result.exit_code, exit_code);
        EXPECT_TRUE(result.errors.startsWith(error)) << result.errors.toStdString();
        EXPECT_FALSE(fs::exists(job()));
        EXPECT_FALSE(error.startsWith("Invalid") && fs::exists(extracted().parent_path()));
    }
}

// As after a power failure: the boot job had moved the program, but wasn't removed, so it runs again.
TEST_F(Extraction, IsFinishedOnlyOnce) {
    ASSERT_EQ(extract({VERSION, {"programs/abc/program.conf", "new"}}).exit_code, 0);
    const std::string script = client.board.read_file("/etc/init.d/oxaapid-program-import");
    ASSERT_TRUE(boot());
    EXPECT_TRUE(names_in(client.board, "home/qn", "extracted-").empty());
    client.board.write_file("/etc/init.d/oxaapid-program-import", script, 0755);
    client.board.write_file("/var/lib/boot-jobs/oxaapid-program-import", "");
    ASSERT_TRUE(boot());
    EXPECT_EQ(client.board.read_file("/home/qn/programs/abc/program.conf"), "new");
}

// The first import's reboot has failed, and the third import was cancelled.
TEST_F(Extraction, KeepsEarlierImportsForTheNextBoot) {
    ASSERT_EQ(extract({VERSION, {"programs/abc/program.conf", "1"}, {"programs/old/program.conf", "1"}}, {"abc", "old"})
                  .exit_code,
              0);
    ASSERT_EQ(extract({VERSION, {"programs/abc/program.conf", "2"}}).exit_code, 0);
    ASSERT_EQ(extract({VERSION, {"programs/abc/program.conf", "3"}}).exit_code, 0);
    client.board.write_file("/etc/init.d/oxaapid-program-import.new", "unfinished");
    scripts.run("import_cancel", {"/home/qn/extracted-qnrqa-import-3"});
    EXPECT_THAT(names_in(client.board, "etc/init.d", "oxaapid-"), testing::ElementsAre("oxaapid-program-import"));
    ASSERT_TRUE(boot());
    EXPECT_EQ(client.board.read_file("/home/qn/programs/abc/program.conf"), "2");
    EXPECT_EQ(client.board.read_file("/home/qn/programs/old/program.conf"), "1");
    EXPECT_TRUE(names_in(client.board, "home/qn", "extracted-").empty());
}

namespace {

struct ProgramArchive : OxaTab {
    void open_page(const char *name) {
        open("tab_importexport");
        page = find<QWidget>(name);
        programs = page->findChild<QTreeWidget *>();
        find<QWidget>("tab_importexport")->findChild<QTabWidget *>()->setCurrentWidget(page);
    }

    // Closes the tab, and reopens it when the board answers again.
    void reopen_import() {
        bench.close("oxa");
        EXPECT_TRUE(
            bench.wait_for([&] { return failure_of([&] { QuorbOXA("oxa", bench.ipcon).get_identity(); }).empty(); }));
        open_page("tab_import");
    }

    void click(const char *name) { page->findChild<QPushButton *>(name)->click(); }

    // Selects path in the next file dialog.
    void choose(const QString &path) {
        QTimer::singleShot(0, &bench.tabs, [path] {
            auto *dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
            dialog->selectFile(path);
            static_cast<QDialog *>(dialog)->accept();
        });
    }

    void start_export() {
        ASSERT_TRUE(bench.wait_for([&] { return programs->topLevelItemCount() == 3; }));
        choose(archive);
        click("button_export");
    }

    void start_import() {
        choose(archive);
        click("button_browse_archive");
        ASSERT_TRUE(bench.wait_for([&] { return programs->topLevelItemCount() > 0; }));
        click("button_import");
    }

    bool is_at(const QString &step) const {
        const auto *dialog = page->findChild<QProgressDialog *>();
        return dialog && dialog->labelText().startsWith(step);
    }

    QStringList rows() const {
        QStringList rows;
        for (const QTreeWidgetItem *item : programs->selectedItems()) {
            QStringList columns;
            for (int column = 0; column < programs->columnCount(); ++column)
                columns << item->text(column);
            rows << columns.join('|');
        }
        return rows;
    }

    bool leaves_nothing() {
        return board.wait_for([&] {
            return names_in(board, "tmp", "q").empty() && names_in(board, "home/qn", "extracted").empty() &&
                   names_in(board, "etc/init.d", "oxaapid-").empty();
        });
    }

    // Incompressible, so that it takes a while to pack, copy and unpack.
    static std::string make_data() {
        std::string data(4'000'000, 0);
        std::ranges::generate(data,
                              [state = 1u]() mutable { return char((state = state * 1664525 + 1013904223) >> 24); });
        return data;
    }

    void cancel_at(const std::function<bool()> &moment) {
        EXPECT_TRUE(soon(moment));
        page->findChild<QProgressDialog *>()->findChild<QPushButton *>()->click();
        EXPECT_TRUE(bench.wait_for([&] { return !page->findChild<QProgressDialog *>(); }));
        EXPECT_TRUE(leaves_nothing());
        EXPECT_FALSE(bench.tabs.findChild<QMessageBox *>());
    }

    const QTemporaryDir folder;
    const QString archive = folder.filePath("a.qnrqa");
    QWidget *page = nullptr;
    QTreeWidget *programs = nullptr;
};

} // namespace

TEST_F(ProgramArchive, RestoresPrograms) {
    const fs::path all = board.folder() / "home/qn/programs";
    open_page("tab_export");
    start_export();
    EXPECT_EQ(bench.take_message(), "Selected programs successfully exported.");
    EXPECT_TRUE(leaves_nothing());

    const fs::path before = board.folder() / "before";
    fs::rename(all, before);
    board.reboot();
    reopen_import();
    start_import();
    EXPECT_EQ(rows(),
              (QStringList{"Greenhouse|greenhouse|Python|New",
                           QString::fromUtf8("T\xC3\xBCrklingel|doorbell|Shell|New"), "Blink|blink|C/C++|New"}));
    ASSERT_TRUE(board.wait_for([&] { return names_in(board, "home/qn/programs", "").size() == 3; }, 60s));
    for (const auto &entry : fs::recursive_directory_iterator(before)) {
        const fs::path copy = all / entry.path().lexically_relative(before);
        EXPECT_EQ(fs::status(copy).permissions(), entry.status().permissions()) << copy;
        if (entry.is_regular_file()) {
            EXPECT_EQ(read(copy), read(entry.path())) << copy;
        }
    }
    EXPECT_TRUE(board.wait_for([&] { return names_in(board, "home/qn", "extracted").empty(); }));

    reopen_import();
    start_import();
    EXPECT_TRUE(rows().value(2).endsWith("|Existing"));
}

TEST_F(ProgramArchive, NeedsNoMessageWhenTheBoardHasRestarted) {
    open_page("tab_export");
    start_export();
    EXPECT_EQ(bench.take_message(), "Selected programs successfully exported.");
    reopen_import();
    board.fail("get_programs", {.error_code = QuorbOXA::ERROR_CODE_UNKNOWN_SESSION_ID});
    choose(archive);
    click("button_browse_archive");
    auto *refreshing = page->findChild<QWidget *>("progress_refresh_programs");
    EXPECT_TRUE(bench.wait_for([&] { return refreshing->isHidden(); }));
    EXPECT_FALSE(bench.tabs.findChild<QMessageBox *>());
}

TEST_F(ProgramArchive, ExportCanBeCancelledAtEveryStep) {
    board.write_file("/home/qn/programs/greenhouse/bin/data", make_data());
    open_page("tab_export");
    const std::function<bool()> MOMENTS[] = {
        [&] { return is_at("Step 1"); },
        [&] { return !names_in(board, "tmp", "quorbv-").empty(); },
        [&] {
            return is_at("Step 2") && page->findChild<QProgressDialog *>()->findChild<QProgressBar *>()->value() > 0;
        },
    };
    for (const auto &moment : MOMENTS) {
        start_export();
        cancel_at(moment);
        EXPECT_TRUE(QDir(folder.path()).isEmpty());
    }
}

TEST_F(ProgramArchive, ImportCanBeCancelledAtEveryStep) {
    write_local(archive, pack({VERSION,
                               {"programs/greenhouse/program.conf", "custom.name = New\n"},
                               {"programs/greenhouse/bin/data", make_data()}}));
    board.write_file("/usr/bin/systemctl", "#!/bin/sh\n[ $1 != enable ] || sleep 100\n", 0755);
    open_page("tab_import");
    const std::function<bool()> MOMENTS[] = {
        [&] { return is_at("Step 1"); },
        [&] { return is_at("Step 2"); },
        [&] { return is_at("Step 3"); },
        [&] { return !names_in(board, "home/qn", "extracted-").empty(); },
        [&] { return !names_in(board, "etc/init.d", "oxaapid-").empty(); },
    };
    for (const auto &moment : MOMENTS) {
        start_import();
        cancel_at(moment);
    }
}
