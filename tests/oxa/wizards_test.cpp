#include "oxa/programs/wizard/wizards.h"

#include <gmock/gmock.h>

#include <fstream>
#include <sys/stat.h>

#include <QFileDialog>
#include <QTemporaryDir>
#include <QTextBrowser>

#include "bindings/quorb_oxa.h"
#include "core/file_writing.h"
#include "core/job.h"
#include "oxa/programs/wizard/arguments_page.h"
#include "oxa/programs/wizard/general_page.h"
#include "oxa/programs/wizard/language_page.h"
#include "oxa/programs/wizard/schedule_page.h"
#include "oxa/programs/wizard/stdio_page.h"
#include "oxa/programs/wizard/transfer_page.h"
#include "simulator/oxa/board.h"
#include "tests/support/print_qt.h"
#include "tests/support/tab_bench.h"

using namespace oxa;
using simulated_oxa::Board;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

const std::string PROGRAMS = "/home/qn/programs/";

// Wizards for the programs of a simulated board, with functions that operate them like a user.
class ProgramWizards : public testing::Test {
protected:
    ProgramWizards() {
        for (const auto &[name, executable] : std::vector<std::pair<QString, QString>>{{"java", "java"},
                                                                                       {"mono", "mono"},
                                                                                       {"nodejs", "node"},
                                                                                       {"octave", "octave"},
                                                                                       {"perl", "perl"},
                                                                                       {"php", "php"},
                                                                                       {"python", "python3"},
                                                                                       {"ruby", "ruby"},
                                                                                       {"shell", "bash"}})
            versions.set(name, {{"/usr/bin/" + executable, "1.2"}});
        versions.set("gcc", {{"/usr/bin/gcc", "4.9.2"}, {"/usr/bin/g++", "4.9.2"}});
        versions.set("fpc", {{"/usr/bin/fpc", "2.6"}});
        versions.set("lazbuild", {{"/usr/bin/lazbuild", ""}});
    }
    ~ProgramWizards() override {
        wizard.reset();
        wait_for_jobs();
    }

    template <class Wizard, class... Arguments> Wizard &open(const Arguments &...arguments) {
        auto created =
            std::make_unique<Wizard>(&bench.tabs, ProgramWizardContext{context, versions, identifiers}, arguments...);
        Wizard &opened = *created;
        wizard = std::move(created);
        return opened;
    }
    template <class Page> Page &edit(const KnownProgram &program, int id, Page *page, const QStringList &files = {}) {
        open<ProgramWizardEdit>(program, files, QStringList()).setPage(id, page);
        wizard->show();
        return *page;
    }
    void accept_changes(const KnownProgram &program) {
        const auto *page = qobject_cast<ProgramPage *>(wizard->currentPage());
        bool done = false;
        apply_program_changes(&bench.tabs, program, page->changes(), [&] { done = true; });
        EXPECT_TRUE(TabBench::wait_for([&] { return done; }));
    }

    template <class T> T *find(const QString &name) const {
        T *widget = wizard->currentPage()->findChild<T *>(name);
        EXPECT_NE(widget, nullptr) << name.toStdString();
        return widget;
    }
    void click(const QString &button) const { find<QAbstractButton>(button)->click(); }
    void type(const QString &edit, const QString &text) const { find<QLineEdit>(edit)->setText(text); }
    void choose(const QString &combo, const QString &text) const {
        auto *box = find<QComboBox>(combo);
        ASSERT_GE(box->findText(text), 0) << text.toStdString();
        box->setCurrentText(text);
    }
    bool can_go_on() const { return wizard->button(QWizard::NextButton)->isEnabled(); }
    void next() const {
        ASSERT_TRUE(can_go_on()) << wizard->currentPage()->title().toStdString();
        wizard->next();
    }
    void go_to(int page) const {
        while (wizard->currentId() != page && !HasFatalFailure())
            next();
    }

    QString write_local(const QString &name, const QByteArray &content) const {
        const QString path = folder.filePath(name);
        QDir().mkpath(QFileInfo(path).path());
        EXPECT_EQ(replace_file(path, content), std::nullopt);
        return path;
    }
    static QByteArray read_local(const QString &path) {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : "no file";
    }
    void add_files(const QStringList &paths) const {
        QTimer::singleShot(0, wizard.get(), [&] {
            auto *dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
            dialog->setDirectory(folder.path());
            QStringList names;
            for (const QString &path : paths)
                names += '"' + QFileInfo(path).fileName() + '"';
            dialog->findChild<QLineEdit *>("fileNameEdit")->setText(names.join(' '));
            static_cast<QDialog *>(dialog)->accept();
        });
        click("button_add_files");
    }

    // Opens the wizard for a new program and fills in its pages, up to that of the language.
    void prepare(const QString &name, const QString &language, const QStringList &files) {
        open<ProgramWizardNew>().show();
        type("edit_name", name);
        find<QComboBox>("combo_language")->setCurrentIndex(find_language(language)->id);
        next();
        if (!files.isEmpty())
            add_files(files);
        next();
    }
    void upload_compiled(const QString &name, const QStringList &files) {
        prepare(name, "c", files);
        type("edit_executable", "x");
        click("check_compile_from_source");
        go_to(ProgramWizard::PAGE_UPLOAD);
        click("button_start_upload");
    }
    QString log() const { return find<QPlainTextEdit>("edit_log")->toPlainText(); }
    bool wait_for_log(const QString &text) const {
        return TabBench::wait_for([&] { return log().contains(text); });
    }
    bool wait_for_finish() const {
        return TabBench::wait_for([&] { return wizard->button(QWizard::FinishButton)->isEnabled(); });
    }

    // Reads a program from the board.
    KnownProgram read_program(const QString &identifier) {
        std::optional<KnownProgram> found;
        run_job(
            &bench.tabs,
            [session = context.session, identifier] {
                for (const Program &program : Program::all(session)) {
                    if (program.identifier() == identifier)
                        return KnownProgram{program, program.info()};
                }
                throw std::runtime_error("There is no such program");
            },
            [&](const KnownProgram &program) { found = program; });
        EXPECT_TRUE(TabBench::wait_for([&] { return found.has_value(); }));
        return found.value();
    }
    bool exists(const std::string &path) { return std::filesystem::exists(board.folder() / path.substr(1)); }
    bool waits_until_gone(const std::string &path) {
        return TabBench::wait_for([&] { return !exists(path); });
    }

    TabBench bench;
    Board &board = Board::of(bench.simulator.plug<QuorbOXA>("oxa"));
    BoardContext context{*bench.add("oxa"), Session(QuorbOXA("oxa", bench.ipcon))};
    ExecutableVersions versions;
    QStringList identifiers;
    const QTemporaryDir folder;
    std::unique_ptr<ProgramWizard> wizard;
};

} // namespace

TEST_F(ProgramWizards, CreateARunnableProgramInEachLanguage) {
    const std::string tell = "#!/bin/sh\necho \"$0 $*\"\n", make = "#!/bin/sh\n"
                                                                   "echo making \"$*\"\n"
                                                                   "printf '#!/bin/sh\\necho \"hello $*\"\\n' > hello\n"
                                                                   "chmod +x hello\n";
    for (const char *interpreter : {"java", "mono", "node", "octave", "perl", "php", "python3", "ruby", "bash"})
        board.write_file(std::string("/usr/bin/") + interpreter, tell, 0755);
    board.write_file("/usr/bin/make", make, 0755);
    board.write_file("/usr/bin/fpcmake", "#!/bin/sh\necho making the makefile\n", 0755);

    const struct {
        QString language, file;
        std::string says;
        std::function<void()> configure = [] {};
    } cases[] = {
        {"c", "Makefile", "hello first",
         [&] {
             type("edit_executable", "hello");
             click("check_compile_from_source");
         }},
        {"csharp", "x.exe", "/usr/bin/mono x.exe first"},
        {"delphi", "Makefile.fpc", "hello first",
         [&] {
             type("edit_executable", "hello");
             click("check_compile_from_source");
         }},
        {"java", "x.jar",
         "/usr/bin/java -cp /home/qn/programs/My_java/bin/x.jar:/usr/quenlo/bindings/java/Quenlo.jar -jar x.jar first",
         [&] { choose("combo_start_mode", "JAR File"); }},
        {"javascript", "x.js", "/usr/bin/node x.js first",
         [&] { choose("combo_flavor", "Server-Side (Node.js 1.2)"); }},
        {"octave", "x.m", "/usr/bin/octave --silent --no-window-system x.m first"},
        {"perl", "x.pl", "/usr/bin/perl -e print 1 first",
         [&] {
             choose("combo_start_mode", "Command");
             type("edit_command", "print 1");
         }},
        {"php", "x.php", "/usr/bin/php x.php first"},
        {"python", "x.py", "/usr/bin/python3 -m x first",
         [&] {
             choose("combo_start_mode", "Module Name");
             type("edit_module_name", "x");
         }},
        {"ruby", "x.rb", "/usr/bin/ruby x.rb first"},
        {"shell", "x.sh", "/usr/bin/bash x.sh first"},
        {"vbnet", "x.exe", "/usr/bin/mono x.exe first"},
    };
    for (const auto &[language, file, says, configure] : cases) {
        SCOPED_TRACE(language.toStdString());
        prepare("My " + language, language, {write_local(file, "")});
        configure();
        go_to(ProgramWizard::PAGE_ARGUMENTS);
        ASSERT_FALSE(HasFatalFailure());
        click("button_add_argument");
        find<QListWidget>("list_arguments")->item(0)->setText("first");
        go_to(ProgramWizard::PAGE_SCHEDULE);
        choose("combo_start_mode", "Once After Upload");
        go_to(ProgramWizard::PAGE_UPLOAD);
        click("button_start_upload");
        ASSERT_TRUE(wait_for_finish()) << log().toStdString();
        EXPECT_EQ(log().section('\n', -1), "Upload successful!");

        const std::string root = PROGRAMS + "My_" + language.toStdString();
        EXPECT_TRUE(board.wait_for([&] {
            return exists(root + "/log/continuous_stdout.log") &&
                   board.read_file(root + "/log/continuous_stdout.log") == says + '\n';
        })) << board.read_file(root + "/log/continuous_stdout.log");
        const auto program = static_cast<ProgramWizardNew &>(*wizard).uploaded_program();
        ASSERT_TRUE(program);
        EXPECT_EQ(program->name(), "My " + language);
        EXPECT_TRUE(program->info.options.flag("started_once_after_upload"));
        EXPECT_EQ(program->info.command.arguments.mid(int(program->info.options.number("editable_arguments_offset"))),
                  QStringList("first"));
    }
}

TEST_F(ProgramWizards, SkipPagesForProgramsWithoutAProcess) {
    prepare("a<b", "javascript", {});
    EXPECT_EQ(wizard->currentPage()->subTitle(), "Specify how the JavaScript program [a<b] should be executed.");
    next();
    EXPECT_EQ(wizard->currentId(), ProgramWizard::PAGE_SUMMARY);
    EXPECT_THAT(find<QTextBrowser>("text_summary")->toPlainText().toStdString(),
                testing::AllOf(HasSubstr("Name: a<b\n"), HasSubstr("Files (none)\n"),
                               HasSubstr("JavaScript Flavor: Client-Side (Browser)\n"), Not(HasSubstr("Schedule"))));
    next();
    click("button_start_upload");
    ASSERT_TRUE(wait_for_finish());
    const KnownProgram program = read_program("a_b");
    EXPECT_EQ(program.info.command.executable, "/bin/false");
    EXPECT_EQ(program.info.schedule.start_mode, QuorbOXA::PROGRAM_START_MODE_NEVER);
    wizard->reject();
    EXPECT_TRUE(static_cast<ProgramWizardNew &>(*wizard).uploaded_program());
    EXPECT_TRUE(exists(PROGRAMS + "a_b")) << "it was complete";

    prepare("x", "python", {});
    EXPECT_FALSE(can_go_on()) << "without a script";
    choose("combo_start_mode", "Web Interface");
    EXPECT_EQ(find<QLabel>("label_url")->text(), "http://oxa-quorb/programs/x__/bin/");
    next();
    EXPECT_EQ(wizard->currentId(), ProgramWizard::PAGE_SUMMARY);
}

TEST_F(ProgramWizards, RemoveAProgramAfterAFailureOrCancellation) {
    const QString script = write_local("x.py", QByteArray(200'000, 'x'));
    prepare("broken", "python", {script});
    go_to(ProgramWizard::PAGE_UPLOAD);
    board.fail("set_program_command", {.error_code = QuorbOXA::ERROR_CODE_NO_FREE_SPACE});
    click("button_start_upload");
    ASSERT_TRUE(wait_for_log("...error: Could not set command for program object"));
    EXPECT_FALSE(exists(PROGRAMS + "broken"));
    EXPECT_FALSE(wizard->button(QWizard::FinishButton)->isEnabled());

    QFile::remove(script);
    prepare("lost", "python", {write_local("y.py", "")});
    go_to(ProgramWizard::PAGE_UPLOAD);
    QFile::remove(folder.filePath("y.py"));
    click("button_start_upload");
    ASSERT_TRUE(wait_for_log("...error: Could not open source file " + folder.filePath("y.py") +
                             ": No such file or directory"));
    EXPECT_FALSE(exists(PROGRAMS + "lost"));

    board.write_file("/usr/bin/make", "#!/bin/sh\ntouch started\nsleep 60\n", 0755);
    upload_compiled("slow", {write_local("Makefile", "")});
    ASSERT_TRUE(TabBench::wait_for([&] { return exists(PROGRAMS + "slow/bin/started"); }));
    wizard->reject();
    EXPECT_TRUE(waits_until_gone(PROGRAMS + "slow"));
    EXPECT_FALSE(static_cast<ProgramWizardNew &>(*wizard).uploaded_program());
    EXPECT_TRUE(board.calls("set_program_schedule").empty());

    // The program is removed soon after the user cancels, without sending the remaining requests.
    prepare("slow", "python", {write_local("z.py", "")});
    go_to(ProgramWizard::PAGE_UPLOAD);
    const size_t options = board.calls("set_custom_program_option_value").size();
    board.fail("set_custom_program_option_value", {.delay = 300ms});
    click("button_start_upload");
    ASSERT_TRUE(TabBench::wait_for([&] { return board.calls("set_custom_program_option_value").size() > options; }));
    wizard->reject();
    EXPECT_TRUE(waits_until_gone(PROGRAMS + "slow"));
    EXPECT_EQ(board.calls("set_custom_program_option_value").size(), options + 1);
}

TEST_F(ProgramWizards, CreateAProgramThoughAnswersAreLost) {
    bench.ipcon.set_timeout(0.5);
    prepare("patient", "python", {write_local("x.py", "")});
    go_to(ProgramWizard::PAGE_SCHEDULE);
    choose("combo_start_mode", "Once After Upload");
    go_to(ProgramWizard::PAGE_UPLOAD);
    for (const char *function : {"define_program", "set_program_command", "start_program"})
        board.fail(function, {.no_answer = true});
    const std::string script = PROGRAMS + "patient/bin/x.py";
    board.fail("open_file", {.no_answer = true, .about = script});
    board.fail("get_file_info", {.no_answer = true, .about = script});
    click("button_start_upload");
    EXPECT_TRUE(soon([&] { return wizard->button(QWizard::FinishButton)->isEnabled(); })) << log().toStdString();
    EXPECT_FALSE(log().contains("already exists")) << "the upload has just made it";
    EXPECT_EQ(read_program("patient").info.command.arguments, QStringList("x.py"));
    EXPECT_EQ(board.calls("start_program").size(), 1);
}

TEST_F(ProgramWizards, KeepAProgramThatDoesNotCompile) {
    board.write_file("/usr/bin/make", "#!/bin/sh\necho '<x.c>: no such thing'\nexit 2\n", 0755);
    upload_compiled("old", {write_local("Makefile", ""), write_local("x", "")});
    ASSERT_TRUE(wait_for_finish());
    EXPECT_THAT(log().section('\n', -4).split('\n'),
                ElementsAre("Executing make...", "<x.c>: no such thing",
                            "...warning: Could not compile source code: exit code 2",
                            "Upload finished with 1 warning!"));
    EXPECT_TRUE(board.calls("set_program_schedule").empty());
    const auto may_run = [&](const std::string &file) {
        const auto permissions = std::filesystem::status(board.folder() / (PROGRAMS + "old/bin/" + file).substr(1));
        return (permissions.permissions() & std::filesystem::perms::owner_exec) != std::filesystem::perms::none;
    };
    EXPECT_TRUE(may_run("x") && !may_run("Makefile"));
}

TEST_F(ProgramWizards, AskWhatToDoWithExistingFiles) {
    const KnownProgram program = read_program("doorbell");
    const std::string bin = PROGRAMS + "doorbell/bin/";
    for (const char *name : {"a", "b", "c", "d"})
        board.write_file(bin + name, "old", 0755);
    const auto upload = [&](const QStringList &names) {
        auto &uploader = open<ProgramWizardUpload>(program, folder.path());
        uploader.show();
        EXPECT_FALSE(can_go_on()) << "without files";
        QStringList paths;
        for (const QString &name : names)
            paths += write_local(name, "new " + name.toUtf8());
        add_files(paths);
        next();
        click("button_start_upload");
    };
    const auto waits_for = [&](const QString &name) {
        auto *help = find<QLabel>("label_replace_help");
        return TabBench::wait_for(
            [&] { return help->isVisible() && help->text().startsWith("A file named '" + name + "' already exists"); });
    };

    upload({"a", "b", "c", "e"});
    ASSERT_TRUE(waits_for("a"));
    EXPECT_THAT(find<QLabel>("label_existing_stats")->text().toStdString(), HasSubstr("3 Bytes, last modified on "));
    EXPECT_THAT(find<QLabel>("label_new_stats")->text().toStdString(), HasSubstr("5 Bytes, last modified on "));
    click("button_skip");
    ASSERT_TRUE(waits_for("b"));
    click("check_rename_new_file");
    auto *rename = find<QPushButton>("button_rename");
    for (const char *name : {"b", "", ".", "..", "x/y"}) {
        type("edit_new_name", name);
        EXPECT_FALSE(rename->isEnabled()) << name;
    }
    type("edit_new_name", "c");
    click("check_remember_decision");
    rename->click();
    ASSERT_TRUE(waits_for("c"));
    EXPECT_TRUE(find<QCheckBox>("check_rename_new_file")->isChecked());
    type("edit_new_name", "b2");
    rename->click();
    ASSERT_TRUE(waits_for("c"));
    click("check_rename_new_file");
    click("button_replace");
    ASSERT_TRUE(wait_for_finish());
    EXPECT_THAT(log().split('\n').mid(1, 11),
                ElementsAre("...target file a already exists", "...skipped",
                            "Uploading " + folder.filePath("b") + "...", "...target file b already exists",
                            "...uploading as c", "...target file c already exists", "...uploading as b2", "...done",
                            "Uploading " + folder.filePath("c") + "...", "...target file c already exists",
                            "...replacing c"));
    const auto content = [&](const std::string &name) { return board.read_file(bin + name); };
    EXPECT_THAT((std::vector{content("a"), content("b"), content("b2"), content("c"), content("e")}),
                ElementsAre("old", "old", "new b", "new c", "new e"));
    EXPECT_EQ(std::filesystem::status(board.folder() / (bin + "c").substr(1)).permissions(),
              std::filesystem::perms(0755));

    // The user replaces all files, but each old file is kept until the new one is complete.
    board.fail("write_file_async", {.error_code = QuorbOXA::ERROR_CODE_NO_FREE_SPACE}, 2);
    upload({"a", "b"});
    ASSERT_TRUE(waits_for("a"));
    click("check_remember_decision");
    click("button_replace");
    ASSERT_TRUE(wait_for_log("...error: "));
    EXPECT_FALSE(find<QLabel>("label_replace_help")->isVisible());
    EXPECT_THAT((std::vector{content("a"), content("b")}), ElementsAre("new a", "old")) << log().toStdString();
    const auto files = [&] {
        return std::distance(std::filesystem::directory_iterator(board.folder() / bin.substr(1)), {});
    };
    EXPECT_EQ(files(), 7) << "nothing else was left";

    open<ProgramWizardUpload>(program, folder.path()).show();
    add_files({write_local("big", QByteArray(20'000'000, 'x'))});
    next();
    click("button_start_upload");
    ASSERT_TRUE(TabBench::wait_for([&] { return find<QProgressBar>("progress_file")->value() > 0; }));
    wizard->reject();
    EXPECT_TRUE(waits_until_gone(bin + "big"));
    EXPECT_EQ(files(), 7);

    // The user cancels after the board has created the new file, but before its answer has arrived.
    upload({"a"});
    ASSERT_TRUE(waits_for("a"));
    board.fail("open_file", {.no_answer = true, .about = bin + "a.quorbv-upload"});
    click("button_replace");
    ASSERT_TRUE(board.wait_for([&] { return files() == 8; }));
    wizard->reject();
    EXPECT_TRUE(waits_until_gone(bin + "a.quorbv-upload"));
}

TEST_F(ProgramWizards, HaveRoomForLongNames) {
    prepare(QString("a long name ").repeated(16).trimmed(), "python", {write_local("x.py", "")});
    for (; wizard->nextId() != -1; next()) {
        const QString sub_title = wizard->currentPage()->subTitle();
        for (const QLabel *label : wizard->findChildren<QLabel *>()) {
            if (label->text() != sub_title)
                continue;
            ASSERT_TRUE(soon([&] { return label->height() >= label->heightForWidth(label->width()); }))
                << label->height() << " of " << label->heightForWidth(label->width());
        }
    }
}

TEST_F(ProgramWizards, LetNoKeyEndATransferByAccident) {
    board.write_file(PROGRAMS + "doorbell/bin/a", "old");
    open<ProgramWizardUpload>(read_program("doorbell"), folder.path()).show();
    add_files({write_local("a", "new"), write_local("b", "new")});
    next();
    const auto press = [&](const QString &button) {
        find<QPushButton>(button)->setFocus();
        for (const auto key : {Qt::Key_Space, Qt::Key_Space, Qt::Key_Return})
            QTest::keyClick(wizard->focusWidget(), key);
        EXPECT_TRUE(wizard->isVisible()) << button.toStdString();
    };
    press("button_start_upload");
    ASSERT_TRUE(TabBench::wait_for([&] { return find<QPushButton>("button_skip")->isVisible(); }));
    board.fail("open_file", {.error_code = QuorbOXA::ERROR_CODE_ACCESS_DENIED});
    press("button_skip");
    EXPECT_TRUE(wait_for_log("...error: "));
}

TEST_F(ProgramWizards, DownloadOnlyIntoTheChosenFolder) {
    const KnownProgram program = read_program("doorbell");
    const std::string root = PROGRAMS + "doorbell/";
    board.write_file(root + "bin/a/run", "echo", 0755);
    board.write_file(root + "bin/empty", "");
    board.write_file(root + "log/x.log", "tick");
    const QString target = folder.filePath("new folder");
    const auto download = [&](const QString &kind, const std::vector<Download> &downloads) {
        open<ProgramWizardDownload>(program, kind, target, downloads).show();
        click("button_start_download");
    };

    download("files", {{"a/run", "a/run"}, {"empty", "empty"}});
    ASSERT_TRUE(wait_for_finish()) << log().toStdString();
    EXPECT_EQ(wizard->windowTitle(), "Download Files");
    EXPECT_EQ(log().section('\n', 0, 0), "Going to download files to " + target);
    EXPECT_EQ(read_local(target + "/a/run"), "echo");
    EXPECT_TRUE(QFileInfo(target + "/a/run").isExecutable());
    EXPECT_EQ(read_local(target + "/empty"), "");

    download("logs", {{"x.log", "a/run"}});
    ASSERT_TRUE(wait_for_log("...target file " + target + "/a/run already exists"));
    click("check_rename_new_file");
    type("edit_new_name", "x");
    click("button_rename");
    ASSERT_TRUE(wait_for_finish());
    EXPECT_EQ(read_local(target + "/a/x"), "tick");

    for (const QString name : {"../x", "a/../../x", "/x", ".."}) {
        download("files", {{"empty", name}});
        EXPECT_TRUE(wait_for_log("...error: Could not open target file ")) << name.toStdString();
    }
    EXPECT_FALSE(QFile::exists(folder.filePath("x")));

    board.write_file(root + "bin/big", std::string(300'000, 'x'));
    board.set_read_pause(std::chrono::milliseconds(20));
    download("files", {{"big", "big"}});
    ASSERT_TRUE(TabBench::wait_for([&] { return find<QProgressBar>("progress_file")->value() > 0; }));
    wizard->reject();
    wait_for_jobs();
    EXPECT_THAT(QDir(target).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
                ElementsAre("a", "empty"));
}

TEST(FileNames, DependOnThePlatform) {
    for (const char *name : {"", ".", "..", "a/b"})
        EXPECT_FALSE(is_file_name(name, false) || is_file_name(name, true)) << name;
    for (const char *name : {"a:b", "a\\b", "a?", "\"", "<", "|"})
        EXPECT_TRUE(is_file_name(name, false) && !is_file_name(name, true)) << name;
}

TEST(ProgramIdentifiers, AreMadeOfNames) {
    EXPECT_EQ(make_identifier("My Program", {}), "My_Program");
    EXPECT_EQ(make_identifier("-x", {}), "x__");
    EXPECT_EQ(make_identifier("", {}), "___");
    EXPECT_EQ(make_identifier("äöü", {"___"}), "___1");
    EXPECT_EQ(make_identifier("a", {"a__"}), "a1_");
    EXPECT_EQ(make_identifier("𝄞𝄞𝄞𝄞", {}), "____");
}

TEST_F(ProgramWizards, ValidateAllInputs) {
    identifiers = QStringList{"taken", "unnamed"};
    open<ProgramWizardNew>().show();
    auto *identifier = find<QLineEdit>("edit_identifier");
    EXPECT_EQ(identifier->text(), "unnamed1");
    choose("combo_language", "Python");
    EXPECT_TRUE(can_go_on());
    click("check_auto_generate");
    for (const char *wrong : {"taken", "", "ab"}) {
        identifier->setText(wrong);
        EXPECT_FALSE(can_go_on()) << wrong;
    }
    identifier->setText("free");
    next();

    // A folder that also contains a pipe, a link, and a name that isn't UTF-8.
    write_local("sub/deep/x.py", "");
    write_local("sub/y", "");
    mkfifo(qPrintable(folder.filePath("sub/pipe")), 0600);
    QFile::link("..", folder.filePath("sub/loop"));
    const std::string foreign = folder.filePath("sub/deep/gr").toStdString() + "\xFCn"; // not UTF-8
    std::ofstream(foreign).put('x');
    QTimer::singleShot(0, wizard.get(), [&] {
        auto *dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
        dialog->setDirectory(folder.path());
        dialog->selectFile("sub");
        static_cast<QDialog *>(dialog)->accept();
    });
    click("button_add_directory");
    auto *files = find<QListWidget>("list_files");
    ASSERT_TRUE(TabBench::wait_for([&] { return files->count() == 1; }));
    EXPECT_EQ(files->item(0)->text(), folder.filePath("sub/*"));
    EXPECT_EQ(bench.take_message(), "Files omitted because their names are not UTF-8 encoded: 1");
    std::filesystem::remove(foreign); // QTemporaryDir couldn't remove it
    next();
    QStringList available = wizard->available_files();
    available.sort();
    EXPECT_EQ(available, QStringList({"deep/x.py", "y"}));
    EXPECT_EQ(wizard->available_directories(), QStringList("deep"));

    EXPECT_EQ(find<QComboBox>("combo_script_file")->currentText(), "deep/x.py") << "the only one";
    choose("combo_script_file_type", "All Files");
    EXPECT_FALSE(can_go_on());
    choose("combo_script_file", "y");
    for (const char *directory : {"/tmp", "..", "../x", "deep/../../x"}) {
        find<QComboBox>("combo_working_directory")->setEditText(directory);
        EXPECT_FALSE(can_go_on()) << directory;
    }
    find<QComboBox>("combo_working_directory")->setEditText("deep/..");
    next();

    auto *environment = find<QTreeWidget>("tree_environment");
    environment->topLevelItem(0)->setText(0, "A=B");
    EXPECT_FALSE(can_go_on());
    environment->setCurrentItem(environment->topLevelItem(0));
    click("button_remove_environment_variable");
    EXPECT_EQ(environment->topLevelItemCount(), 1);
    next();

    choose("combo_stdout_redirection", "File");
    EXPECT_FALSE(can_go_on());
    type("edit_stdout_file", "out<1>");
    next();

    choose("combo_start_mode", "Cron");
    for (const char *fields : {"", "* * * *", "daily", "@daily x", "* * * * * *"}) {
        type("edit_start_fields", fields);
        EXPECT_FALSE(can_go_on()) << fields;
    }
    for (const char *fields : {"@daily", "  1   2 * */3 <5  "}) {
        type("edit_start_fields", fields);
        EXPECT_TRUE(can_go_on()) << fields;
    }
    next();
    EXPECT_THAT(find<QTextBrowser>("text_summary")->toPlainText().toStdString(),
                testing::AllOf(HasSubstr("Working Directory: deep/..\n"), HasSubstr("Environment\nLANG=en_US.UTF-8\n"),
                               HasSubstr("Standard Output: out<1>\n"), HasSubstr("*/3 <5")));
    wizard->back();
    wizard->back();
    next();
    EXPECT_EQ(find<QComboBox>("combo_start_mode")->count(), 6) << "its last choice was added once";
}

TEST_F(ProgramWizards, StayOpenWhenAKeyIsPressedOnceTooOften) {
    edit(read_program("greenhouse"), ProgramWizard::PAGE_ARGUMENTS, new ProgramPageArguments);
    find<QCheckBox>("check_show_environment")->setChecked(true);
    auto *environment = find<QTreeWidget>("tree_environment");
    for (const auto key : {Qt::Key_Space, Qt::Key_Return}) {
        environment->addTopLevelItems({new QTreeWidgetItem({"A", "1"}), new QTreeWidgetItem({"B", "2"})});
        environment->setCurrentItem(environment->topLevelItem(0));
        for (const auto &[action, needed] : {std::pair("down", 1), std::pair("remove", 2)}) {
            find<QPushButton>(QString("button_%1_environment_variable").arg(action))->setFocus();
            for (int presses = 0; presses <= needed; ++presses)
                QTest::keyClick(wizard->focusWidget(), key);
            EXPECT_TRUE(wizard->isVisible()) << action << " with key " << key;
        }
        EXPECT_EQ(environment->topLevelItemCount(), 0);
    }

    prepare("a", "python", {write_local("x.py", ""), write_local("y.py", "")});
    wizard->back();
    find<QListWidget>("list_files")->setCurrentRow(0);
    find<QPushButton>("button_remove_selected_files")->setFocus();
    for (int presses = 0; presses < 2; ++presses)
        QTest::keyClick(wizard->focusWidget(), Qt::Key_Space);
    EXPECT_EQ(wizard->currentId(), ProgramWizard::PAGE_FILES);
}

TEST_F(ProgramWizards, ChangeOneAspectOfAProgram) {
    const auto program = [this] { return read_program("greenhouse"); };
    const auto set = [&](const std::vector<ProgramChange> &changes) {
        bool done = false;
        apply_program_changes(&bench.tabs, program(), changes, [&] { done = true; });
        EXPECT_TRUE(TabBench::wait_for([&] { return done; }));
    };
    set({{"command", [](const Program &program) {
              program.set_command({"/usr/bin/python3", {"-u", "main.py", "x", "y"}, {"A=1=2"}, "."});
              program.set_option("editable_arguments_offset", 2);
              program.set_option("python.start_mode", "script_file");
              program.set_option("python.script_file", "main.py");
              program.set_option("python.options", QStringList("-u"));
          }}});

    edit(program(), ProgramWizard::PAGE_ARGUMENTS, new ProgramPageArguments);
    auto *arguments = find<QListWidget>("list_arguments");
    ASSERT_EQ(arguments->count(), 2);
    arguments->setCurrentRow(1);
    click("button_remove_argument");
    arguments->item(0)->setText("z");
    accept_changes(program());
    EXPECT_EQ(program().info.command.arguments, QStringList({"-u", "main.py", "z"}));
    EXPECT_EQ(program().info.command.environment, QStringList("A=1=2"));

    edit(program(), ProgramWizard::PAGE_LANGUAGE + 8, make_language_page(*find_language("python"), ""),
         {"main.py", "other.py"});
    EXPECT_EQ(find<QComboBox>("combo_script_file")->currentText(), "main.py");
    click("button_add_option");
    find<QListWidget>("list_options")->item(1)->setText("-O");
    choose("combo_script_file", "other.py");
    accept_changes(program());
    EXPECT_EQ(program().info.command.arguments, QStringList({"-u", "-O", "other.py", "z"}));
    EXPECT_EQ(program().info.options.number("editable_arguments_offset"), 3);
    choose("combo_start_mode", "Web Interface");
    accept_changes(program());
    EXPECT_EQ(program().info.command.executable, "/bin/false");
    EXPECT_EQ(program().info.command.arguments, QStringList());

    edit(program(), ProgramWizard::PAGE_STDIO, new ProgramPageStdio);
    choose("combo_stderr_redirection", "File");
    type("edit_stderr_file", "errors.txt");
    accept_changes(program());
    edit(program(), ProgramWizard::PAGE_STDIO, new ProgramPageStdio);
    EXPECT_EQ(find<QLineEdit>("edit_stderr_file")->text(), "errors.txt");

    edit(program(), ProgramWizard::PAGE_SCHEDULE, new ProgramPageSchedule);
    EXPECT_EQ(find<QComboBox>("combo_start_mode")->findText("Once After Upload"), -1);
    choose("combo_start_mode", "Interval");
    find<QSpinBox>("spin_start_interval")->setValue(90);
    accept_changes(program());
    EXPECT_EQ(program().info.schedule.interval, 90u);

    edit(program(), ProgramWizard::PAGE_GENERAL, new ProgramPageGeneral);
    type("edit_name", "Winter garden");
    EXPECT_EQ(wizard->get_field("name"), "Winter garden");
    board.fail("set_custom_program_option_value", {.error_code = QuorbOXA::ERROR_CODE_NO_FREE_SPACE}, 2);
    const KnownProgram before = program();
    bool done = false;
    apply_program_changes(&bench.tabs, before, qobject_cast<ProgramPage *>(wizard->currentPage())->changes(),
                          [&] { done = true; });
    EXPECT_THAT(bench.take_message().toStdString(),
                HasSubstr("Could not update description of program [" + before.name().toStdString() + "]:\n\n"));
    EXPECT_TRUE(TabBench::wait_for([&] { return done; }));
    EXPECT_EQ(program().name(), "Winter garden");
}
