#include <gmock/gmock.h>

#include <QFileDialog>
#include <QInputDialog>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QTemporaryDir>

#include "bindings/quorb_oxa.h"
#include "core/file_writing.h"
#include "core/job.h"
#include "oxa/programs/panes/language_info.h"
#include "oxa/programs/wizard/general_page.h"
#include "oxa/programs/wizard/java_classes.h"
#include "oxa/programs/wizard/language_page.h"
#include "oxa/programs/wizard/wizards.h"
#include "simulator/oxa/board.h"
#include "simulator/zip_file.h"
#include "tests/support/print_qt.h"
#include "tests/support/tab_bench.h"

using namespace oxa;
using simulated_oxa::Board;
using simulated_oxa::CannedRun;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// A wizard that shows one page, for a program with these files.
class OnePage final : public ProgramWizard {
public:
    OnePage(const ProgramWizardContext &context, const std::optional<KnownProgram> &program, const QStringList &files,
            const QStringList &directories)
        : ProgramWizard(nullptr, context, program), files_(files), directories_(directories) {
        setPage(PAGE_GENERAL, new ProgramPageGeneral(""));
    }
    int nextId() const override { return -1; }
    QStringList available_files() const override { return files_; }
    QStringList available_directories() const override { return directories_; }

private:
    const QStringList files_, directories_;
};

class ProgramLanguages : public testing::Test {
protected:
    ProgramLanguages() {
        versions.set("java", {{"/usr/bin/java", "1.8"}});
        versions.set("mono", {{"/usr/bin/mono", "3.2"}});
        versions.set("nodejs", {{"/usr/local/bin/node", "4.4"}});
        versions.set("octave", {{"/usr/bin/octave", "3.8"}});
        versions.set("perl", {{"/usr/bin/perl", "5.20"}});
        versions.set("php", {{"/usr/bin/php", "5.6"}});
        versions.set("python", {{"/usr/bin/python2", "2.7"}, {"/usr/bin/python3", "3.4"}});
        versions.set("ruby", {{"/usr/bin/ruby", "2.1"}});
        versions.set("shell", {{"/bin/bash", "4.3"}});
        versions.set("gcc", {{"/usr/bin/gcc", "4.9.2"}, {"/usr/bin/g++", ""}});
        versions.set("fpc", {{"/usr/bin/fpc", "2.6"}});
        versions.set("lazbuild", {{"/usr/bin/lazbuild", "1.2"}});
    }
    ~ProgramLanguages() override {
        wizard.reset();
        wait_for_jobs();
    }

    using Options = ProgramPageLanguage::Options;
    static QStringList texts(const Options &options) {
        QStringList texts;
        for (const auto &[name, value] : options)
            texts +=
                name + '=' + (value.type() == QVariant::StringList ? value.toStringList().join('|') : value.toString());
        texts.sort();
        return texts;
    }

    // Stores the language, options and command on the board, and returns the program as the board has it.
    KnownProgram store(const QString &language, const Options &options, const Command &command) {
        program.set_option("language", language);
        for (const auto &[name, value] : options)
            program.set_option(name, value);
        program.set_command(command);
        return {program, program.info()};
    }

    ProgramPageLanguage *open(const QString &language, const std::optional<KnownProgram> &program,
                              const QStringList &files = {}, const QStringList &directories = {}) {
        wizard = std::make_unique<OnePage>(ProgramWizardContext{context, versions}, program, files, directories);
        ProgramPageLanguage *page = make_language_page(*find_language(language), "");
        wizard->setPage(ProgramWizard::PAGE_LANGUAGE, page);
        wizard->setStartId(ProgramWizard::PAGE_LANGUAGE);
        wizard->setField("identifier", "test");
        wizard->open();
        return page;
    }
    template <class T> T *find(const QString &name) const {
        T *widget = wizard->currentPage()->findChild<T *>(name);
        EXPECT_NE(widget, nullptr) << name.toStdString();
        return widget;
    }

    TabBench bench;
    Board &board = Board::of(bench.simulator.plug<QuorbOXA>("oxa"));
    BoardContext context{*bench.add("oxa"), Session(QuorbOXA("oxa", bench.ipcon))};
    const Program program = Program::define(context.session, "test");
    ExecutableVersions versions;
    std::unique_ptr<ProgramWizard> wizard;
};

} // namespace

// A language's page returns the options that it has read from a program, the command and a summary for the user.
TEST_F(ProgramLanguages, HaveTheirCommandsAndOptions) {
    const QStringList opts{"-a", "b c"};
    context.image_version.flavor = "full";
    const struct {
        const char *language, *executable;
        Options options;
        QStringList arguments, environment;
        QString summary;
    } CASES[] = {
        {"c",
         "./blink",
         {{"c.start_mode", "executable"},
          {"c.executable", "blink"},
          {"c.compile_from_source", true},
          {"c.make_options", opts}},
         {},
         {},
         "Start Mode: Executable|Executable: blink|Compile From Source: Enabled|Working Directory: a/b|"
         "Make Options: -a b c|"},
        {"c",
         "/bin/ls",
         {{"c.start_mode", "executable"},
          {"c.executable", "/bin/ls"},
          {"c.compile_from_source", false},
          {"c.make_options", QStringList()}},
         {},
         {},
         "Start Mode: Executable|Executable: /bin/ls|Compile From Source: Disabled|Working Directory: a/b|"},
        {"csharp",
         "/usr/bin/mono",
         {{"csharp.start_mode", "executable"}, {"csharp.executable", "a.exe"}, {"csharp.options", opts}},
         {"-a", "b c", "a.exe"},
         {},
         "Mono Version: 3.2|Start Mode: Executable|Executable: a.exe|Working Directory: a/b|Mono Options: -a b c|"},
        {"delphi",
         "./x",
         {{"delphi.start_mode", "executable"},
          {"delphi.executable", "x"},
          {"delphi.compile_from_source", true},
          {"delphi.build_system", "lazbuild"},
          {"delphi.make_options", QStringList()},
          {"delphi.lazbuild_options", opts}},
         {},
         {},
         "Start Mode: Executable|Executable: x|Compile From Source: Enabled|Build System: lazbuild|"
         "Working Directory: a/b|Lazbuild Options: -a b c|"},
        {"delphi",
         "./x",
         {{"delphi.start_mode", "executable"},
          {"delphi.executable", "x"},
          {"delphi.compile_from_source", true},
          {"delphi.build_system", "fpcmake"},
          {"delphi.make_options", opts},
          {"delphi.lazbuild_options", QStringList()}},
         {},
         {},
         "Start Mode: Executable|Executable: x|Compile From Source: Enabled|Build System: fpcmake|"
         "Working Directory: a/b|Make Options: -a b c|"},
        {"java",
         "/usr/bin/java",
         {{"java.start_mode", "main_class"},
          {"java.main_class", "a.Main"},
          {"java.jar_file", ""},
          {"java.class_path", QStringList{"", "lib/a.jar", "/opt/b.jar"}},
          {"java.options", opts}},
         {"-a", "b c", "-cp", "/home/qn/programs/test/bin/:/home/qn/programs/test/bin/lib/a.jar:/opt/b.jar", "a.Main"},
         {},
         "Java Version: 1.8|Start Mode: Main Class|Main Class: a.Main|Class Path: :lib/a.jar:/opt/b.jar|"
         "Working Directory: a/b|JVM Options: -a b c|"},
        {"java",
         "/usr/bin/java",
         {{"java.start_mode", "jar_file"},
          {"java.main_class", ""},
          {"java.jar_file", "a.jar"},
          {"java.class_path", QStringList()},
          {"java.options", opts}},
         {"-a", "b c", "-jar", "a.jar"},
         {},
         "Java Version: 1.8|Start Mode: JAR File|JAR File: a.jar|Class Path: |Working Directory: a/b|"
         "JVM Options: -a b c|"},
        {"javascript",
         "/usr/local/bin/node",
         {{"javascript.flavor", "nodejs"},
          {"javascript.start_mode", "command"},
          {"javascript.script_file", ""},
          {"javascript.command", "1 < 2"},
          {"javascript.options", opts}},
         {"-a", "b c", "-e", "1 < 2"},
         {"NODE_PATH=/usr/local/lib/node_modules"},
         "JavaScript Flavor: Server-Side (Node.js 4.4)|Start Mode: Command|Command: 1 &lt; 2|Working Directory: a/b|"
         "Node.js Options: -a b c|"},
        {"octave",
         "/usr/bin/octave",
         {{"octave.start_mode", "script_file"}, {"octave.script_file", "a.m"}, {"octave.options", opts}},
         {"-a", "b c", "a.m"},
         {"DISPLAY=:0"},
         "Octave Version: 3.8|Start Mode: Script File|Script File: a.m|Working Directory: a/b|"
         "Octave Options: -a b c|"},
        {"perl",
         "/usr/bin/perl",
         {{"perl.start_mode", "command"},
          {"perl.script_file", "a.pl"},
          {"perl.command", "exit"},
          {"perl.options", opts}},
         {"-a", "b c", "-e", "exit"},
         {},
         "Perl Version: 5.20|Start Mode: Command|Command: exit|Working Directory: a/b|Perl Options: -a b c|"},
        {"php",
         "/usr/bin/php",
         {{"php.start_mode", "command"}, {"php.script_file", ""}, {"php.command", "exit"}, {"php.options", opts}},
         {"-a", "b c", "-r", "exit"},
         {},
         "PHP Version: 5.6|Start Mode: Command|Command: exit|Working Directory: a/b|PHP Options: -a b c|"},
        {"python",
         "/usr/bin/python3",
         {{"python.start_mode", "module_name"},
          {"python.script_file", "a.py"},
          {"python.module_name", "a.b"},
          {"python.command", ""},
          {"python.options", opts}},
         {"-a", "b c", "-m", "a.b"},
         {},
         "Python Version: 3.4|Start Mode: Module Name|Module Name: a.b|Working Directory: a/b|"
         "Python Options: -a b c|"},
        {"ruby",
         "/usr/bin/ruby",
         {{"ruby.start_mode", "command"}, {"ruby.script_file", ""}, {"ruby.command", "exit"}, {"ruby.options", opts}},
         {"-a", "b c", "-e", "exit"},
         {},
         "Ruby Version: 2.1|Start Mode: Command|Command: exit|Working Directory: a/b|Ruby Options: -a b c|"},
        {"shell",
         "/bin/sh", // not among the versions that the board reports
         {{"shell.start_mode", "script_file"},
          {"shell.script_file", "a.sh"},
          {"shell.command", ""},
          {"shell.options", opts}},
         {"-a", "b c", "a.sh"},
         {},
         "Shell Version: &lt;unknown&gt;|Start Mode: Script File|Script File: a.sh|Working Directory: a/b|"
         "Shell Options: -a b c|"},
        {"vbnet",
         "/usr/bin/mono",
         {{"vbnet.start_mode", "executable"}, {"vbnet.executable", "a.exe"}, {"vbnet.options", opts}},
         {"-a", "b c", "a.exe"},
         {},
         "Mono Version: 3.2|Start Mode: Executable|Executable: a.exe|Working Directory: a/b|Mono Options: -a b c|"},
    };
    for (const auto &[language, executable, options, arguments, environment, summary] : CASES) {
        SCOPED_TRACE(language);
        const KnownProgram stored = store(language, options, {.executable = executable, .working_directory = "a/b"});
        const ProgramPageLanguage *page = open(language, stored);
        ASSERT_TRUE(TabBench::wait_for([&] { return page->isComplete(); }));
        EXPECT_EQ(texts(page->options()), texts(options));
        EXPECT_EQ(page->html_summary(), QString(summary).replace("|", "<br/>"));
        const std::optional<Command> command = page->command();
        ASSERT_TRUE(command);
        EXPECT_EQ(std::tuple(command->executable, command->working_directory), std::tuple(executable, "a/b"));
        EXPECT_EQ(command->arguments, arguments);
        EXPECT_EQ(command->environment, environment);
    }
}

TEST_F(ProgramLanguages, RequireTheirInputs) {
    ProgramPageLanguage *page = open("python", {}, {"b.txt", "A.PY", "sub/c.py"}, {"sub"});
    const auto *file = find<QComboBox>("combo_script_file");
    EXPECT_FALSE(page->isComplete()) << "one of two scripts";
    EXPECT_EQ(file->count(), 2);
    find<QComboBox>("combo_script_file_type")->setCurrentIndex(0);
    EXPECT_EQ(file->count(), 3);
    find<QComboBox>("combo_script_file")->setCurrentText("other.py");
    EXPECT_TRUE(page->isComplete());

    auto *directory = find<QComboBox>("combo_working_directory");
    EXPECT_EQ(directory->count(), 2);
    const std::pair<const char *, bool> DIRECTORIES[] = {{"../x", false}, {"a/../../x", false}, {"/x", false},
                                                         {"..", false},   {"a/../x", true},     {"", true}};
    for (const auto &[text, is_good] : DIRECTORIES) {
        directory->setCurrentText(text);
        EXPECT_EQ(page->isComplete(), is_good) << text;
    }
    directory->setCurrentText("..");
    find<QComboBox>("combo_start_mode")->setCurrentIndex(3);
    EXPECT_TRUE(page->isComplete()) << "the web server needs none of that";
    EXPECT_FALSE(page->command());
    EXPECT_EQ(page->html_summary(), "Start Mode: Web Interface<br/>");
    EXPECT_EQ(find<QLabel>("label_url")->text(), "http://oxa-quorb/programs/test/bin/");

    page = open("perl", {}, {"a.pl", "b.txt"});
    EXPECT_EQ(find<QComboBox>("combo_script_file")->currentText(), "a.pl");
    EXPECT_TRUE(page->isComplete());

    page = open("javascript", {});
    EXPECT_TRUE(page->isComplete()) << "the user's browser runs it";
    EXPECT_FALSE(page->command());
    EXPECT_EQ(page->html_summary(), "JavaScript Flavor: Client-Side (Browser)<br/>");
    find<QComboBox>("combo_flavor")->setCurrentIndex(1);
    EXPECT_FALSE(page->isComplete());

    page = open("octave", {}, {"a.m"});
    EXPECT_THAT(page->command()->arguments, ElementsAre("--silent", "--no-window-system", "a.m"));
    EXPECT_THAT(page->command()->environment, IsEmpty());
}

TEST_F(ProgramLanguages, WaitForTheVersionsOfTheBoard) {
    ExecutableVersions late;
    OnePage wizard({context, late}, {}, {"a.rb"}, {});
    ProgramPageLanguage *page = make_language_page(*find_language("ruby"), "");
    wizard.setPage(ProgramWizard::PAGE_LANGUAGE, page);
    wizard.setStartId(ProgramWizard::PAGE_LANGUAGE);
    wizard.open();
    EXPECT_EQ(page->findChild<QComboBox *>("combo_version")->currentText(), "Fetching Versions...");
    EXPECT_FALSE(page->isComplete());
    late.set("ruby", {{"/usr/bin/ruby", "2.1"}});
    EXPECT_TRUE(page->isComplete());
}

// The user's own arguments are kept, unless the program no longer takes any.
TEST_F(ProgramLanguages, ChangeProgramsOfTheBoard) {
    const auto apply = [&](ProgramPageLanguage *page, const KnownProgram &program) {
        bool done = false;
        apply_program_changes(&bench.tabs, program, page->changes(), [&] { done = true; });
        ASSERT_TRUE(TabBench::wait_for([&] { return done; }));
    };
    KnownProgram stored = store("python",
                                {{"python.start_mode", "script_file"},
                                 {"python.script_file", "a.py"},
                                 {"editable_arguments_offset", 1},
                                 {"editable_environment_offset", 0}},
                                {"/usr/bin/python3", {"a.py", "mine"}, {"LANG=C"}, "."});
    ProgramPageLanguage *page = open("python", stored);
    find<QPushButton>("button_add_option")->click();
    find<QListWidget>("list_options")->item(0)->setText("-u");
    apply(page, stored);
    ProgramInfo info = program.info();
    EXPECT_THAT(info.command.arguments, ElementsAre("-u", "a.py", "mine"));
    EXPECT_THAT(info.command.environment, ElementsAre("LANG=C"));
    EXPECT_EQ(info.options.number("editable_arguments_offset"), 2);

    program.set_schedule({QuorbOXA::PROGRAM_START_MODE_ALWAYS});
    stored = {program, info};
    page = open("python", stored);
    find<QComboBox>("combo_start_mode")->setCurrentText("Web Interface");
    apply(page, stored);
    info = program.info();
    EXPECT_EQ(info.command.executable, "/bin/false");
    EXPECT_THAT(info.command.arguments, IsEmpty());
    EXPECT_EQ(info.options.number("editable_arguments_offset"), 0);
    EXPECT_EQ(info.schedule.start_mode, QuorbOXA::PROGRAM_START_MODE_NEVER);

    program.set_schedule({QuorbOXA::PROGRAM_START_MODE_ALWAYS});
    stored = store("javascript", {{"javascript.flavor", "nodejs"}}, {"/usr/local/bin/node"});
    page = open("javascript", stored);
    find<QComboBox>("combo_flavor")->setCurrentIndex(0);
    apply(page, stored);
    EXPECT_EQ(program.info().schedule.start_mode, QuorbOXA::PROGRAM_START_MODE_NEVER);
}

TEST_F(ProgramLanguages, DelphiRequiresTheSelectedBuildSystem) {
    versions.set("lazbuild", {{"/usr/bin/lazbuild", ""}});
    ProgramPageLanguage *page = open("delphi", {});
    find<QLineEdit>("edit_executable")->setText("x");
    find<QCheckBox>("check_compile_from_source")->setChecked(true);
    EXPECT_TRUE(page->isComplete());
    find<QComboBox>("combo_build_system")->setCurrentIndex(1);
    EXPECT_FALSE(page->isComplete());
    find<QCheckBox>("check_compile_from_source")->setChecked(false);
    EXPECT_TRUE(page->isComplete());
}

// Checks all texts in the pane of a program, by the names of their labels.
TEST_F(ProgramLanguages, ShowTheirSettings) {
    const struct {
        const char *language, *executable;
        Options options;
        QString shown;
    } CASES[] = {
        {"c",
         "./x",
         {{"c.executable", "x"}},
         "start_mode=Executable executable=x compile_from_source=Disabled "
         "working_directory=sub"},
        {"c",
         "./x",
         {{"c.compile_from_source", true}, {"c.make_options", QStringList{"-j", "all"}}},
         "start_mode=Executable executable=x compile_from_source=Enabled working_directory=sub make_options=-j,all"},
        {"delphi",
         "./x",
         {{"delphi.compile_from_source", true},
          {"delphi.build_system", "lazbuild"},
          {"delphi.lazbuild_options", QStringList{"-B"}}},
         "start_mode=Executable executable= compile_from_source=Enabled build_system=lazbuild working_directory=sub "
         "lazbuild_options=-B"},
        {"java",
         "/usr/bin/java",
         {{"java.main_class", "a.Main"}, {"java.class_path", QStringList{"a", "b"}}},
         "version=1.8 start_mode=Main Class main_class=a.Main class_path=a,b working_directory=sub options="},
        {"javascript", "/bin/false", {{"javascript.flavor", "browser"}}, "flavor=Client-Side"},
        {"javascript",
         "/usr/local/bin/node",
         {{"javascript.flavor", "nodejs"}, {"javascript.script_file", "a.js"}},
         "flavor=Server-Side (Node.js 4.4) start_mode=Script File script_file=a.js working_directory=sub options="},
        {"python",
         "/bin/false",
         {{"python.start_mode", "web_interface"}},
         "start_mode=Web Interface url=http://oxa-quorb/programs/test/bin/"},
        {"ruby",
         "/opt/ruby",
         {{"ruby.start_mode", "command"}},
         "version=<unknown> start_mode=Command command=<unknown> working_directory=sub options="},
    };
    for (const auto &[language, executable, options, expected] : CASES) {
        SCOPED_TRACE(language);
        ProgramInfoLanguage pane(*find_language(language), versions, context);
        pane.show(store(language, options, {.executable = executable, .working_directory = "sub"}));
        for (auto *check : pane.findChildren<QCheckBox *>())
            check->setChecked(true);
        QStringList shown;
        for (const auto *label : pane.findChildren<QLabel *>()) {
            if (!label->isHidden() && label->textInteractionFlags() & Qt::TextSelectableByKeyboard)
                shown += label->objectName().mid(6) + '=' + label->text().replace('\n', ',');
        }
        EXPECT_EQ(shown.join(' '), expected);
        EXPECT_EQ(bool(pane.action()), expected.contains("Enabled"));
    }
}

namespace {

class Compiling : public ProgramLanguages {
protected:
    void open_dialog(const QString &language, const Options &options) {
        pane = std::make_unique<ProgramInfoLanguage>(*find_language(language), versions, context);
        pane->show(store(language, options, {.executable = "./x", .working_directory = "the source"}));
        pane->show();
        pane->action()->run();
    }
    template <class T> T *find(const char *name) const { return pane->findChild<T *>(name); }
    void click(const char *button) const { find<QPushButton>(button)->click(); }
    QStringList log() const { return find<QPlainTextEdit>("edit_log")->toPlainText().split('\n'); }
    bool is_idle() const { return !find<QPushButton>("button_cancel")->isEnabled(); }

    std::unique_ptr<ProgramInfoLanguage> pane;
};

} // namespace

TEST_F(Compiling, RunsTheToolsOfTheBoard) {
    board.write_file("/usr/local/bin/make",
                     "#!/bin/sh\n[ $# = 3 ] || exit 2\npwd\necho \"#include <a&b.h>\" >&2\nfor a; do echo $a; done\n",
                     0755);
    board.write_file("/home/qn/programs/test/bin/the source/x.c", "");
    open_dialog("c", {{"c.compile_from_source", true}, {"c.make_options", QStringList{"-j 2"}}});
    click("button_clean");
    EXPECT_FALSE(find<QPushButton>("button_make")->isEnabled());
    ASSERT_TRUE(TabBench::wait_for([&] { return is_idle(); }));
    EXPECT_THAT(log(), ElementsAre("Executing make clean...", "/home/qn/programs/test/bin/the source",
                                   "#include <a&b.h>", "-j", "2", "clean", "...done"));
    find<QPlainTextEdit>("edit_log")->clear();
    click("button_make");
    ASSERT_TRUE(TabBench::wait_for([&] { return is_idle(); }));
    EXPECT_THAT(log(), ElementsAre("Executing make...", "...error"));
    click("button_close");
    EXPECT_TRUE(TabBench::wait_for([&] { return !find<QPlainTextEdit>("edit_log"); }));
}

TEST_F(Compiling, OffersTheActionsOfTheBuildSystem) {
    board.set_run("lazbuild_helper.sh", {.output = "a\n\n\n\nb\n\n"});
    open_dialog("delphi", {{"delphi.compile_from_source", true}, {"delphi.build_system", "lazbuild"}});
    EXPECT_FALSE(find<QPushButton>("button_make")->isVisible());
    click("button_recompile_all");
    ASSERT_TRUE(TabBench::wait_for([&] { return is_idle(); }));
    EXPECT_THAT(log(), ElementsAre("Executing lazbuild -B...", "a", "", "b", "...done"));
}

TEST_F(Compiling, EndsWhenItIsCanceledOrItsPaneIsRemoved) {
    board.set_run("make_helper.sh", {.ends = CannedRun::Ends::when_killed});
    open_dialog("c", {{"c.compile_from_source", true}});
    const auto kills = [&] { return board.calls("kill_process").size(); };
    const auto starts = [&] { return board.calls("spawn_process").size(); };
    click("button_make");
    ASSERT_TRUE(board.wait_for([&] { return starts() == 1; }));
    auto *cancel = find<QPushButton>("button_cancel");
    cancel->setFocus();
    cancel->click();
    EXPECT_EQ(cancel->window()->focusWidget(), find<QPlainTextEdit>("edit_log")) << "not \"Close\"";
    EXPECT_THAT(log(), ElementsAre("Executing make...", "...canceled"));
    EXPECT_TRUE(is_idle());
    EXPECT_TRUE(board.wait_for([&] { return kills() == 1; }));

    click("button_make");
    ASSERT_TRUE(board.wait_for([&] { return starts() == 2; }));
    pane.reset();
    EXPECT_TRUE(board.wait_for([&] { return kills() == 2; }));
}

namespace {

// A class file with one of each structure that a reader has to skip or parse.
struct JavaClass {
    QByteArray name = "a/Main", method = "main", type = "([Ljava/lang/String;)V";
    int flags = 0x21, method_flags = 0x9;

    QByteArray bytes() const {
        QByteArray file;
        QDataStream out(&file, QIODevice::WriteOnly);
        const auto u1 = [&](int value) { out << quint8(value); };
        const auto u2 = [&](int value) { out << quint16(value); };
        const auto text = [&](const QByteArray &text) {
            u1(1);
            u2(text.size());
            out.writeRawData(text.constData(), text.size());
        };
        out << quint32(0xCAFEBABE) << quint32(52) << quint16(17);
        u1(5), out << quint64(1); // constants 1 and 2: a long takes two
        text(method);             // 3
        text(type);               // 4
        text(name);               // 5
        u1(7), u2(5);             // 6: this class
        u1(15), u1(6), u2(9);     // 7: a method handle
        text("Code");             // 8
        u1(10), u2(6), u2(10);    // 9
        u1(12), u2(3), u2(4);     // 10
        u1(16), u2(4);            // 11
        for (const int tag : {17, 18})
            u1(tag), out << quint32(0); // 12, 13
        u1(3), out << quint32(7);       // 14
        u1(19), u2(8);                  // 15
        u1(20), u2(8);                  // 16
        u2(flags), u2(6), u2(6);
        u2(1), u2(6);                                                       // an interface
        u2(1), u2(0), u2(8), u2(4), u2(1), u2(8), out << quint32(2), u2(0); // a field with an attribute
        u2(2), u2(1), u2(8), u2(4), u2(1), u2(8), out << quint32(3), u1(0), u2(0);
        u2(method_flags), u2(3), u2(4), u2(0);
        u2(0);
        return file;
    }
};

} // namespace

TEST(JavaClasses, AreFoundByTheirMainMethod) {
    const std::pair<JavaClass, std::optional<QString>> CASES[] = {
        {{}, "a.Main"},
        {{.name = "Gr\xc3\xb6\xc3\x9f"
                  "e"},
         QString::fromUtf8("Größe")},
        {{.flags = 0x20}, {}},
        {{.method_flags = 0x1}, {}},
        {{.method_flags = 0x8}, {}},
        {{.method = "Main"}, {}},
        {{.type = "()V"}, {}},
    };
    for (const auto &[java_class, name] : CASES)
        EXPECT_EQ(has_main_method(java_class.bytes()), name);
    EXPECT_EQ(has_main_method("no class at all"), std::nullopt);
}

TEST(JavaClasses, DamagedOnesAreRefused) {
    const QByteArray whole = JavaClass().bytes();
    const auto examine = [](const QByteArray &bytes) {
        const QByteArray copy(bytes.constData(), bytes.size()); // exact size, so that sanitizers find overruns
        try {
            return has_main_method(copy).has_value();
        } catch (const std::exception &) {
            return false;
        }
    };
    ASSERT_TRUE(examine(whole));
    for (int length = 0; length < whole.size() - 6; ++length)
        EXPECT_FALSE(examine(whole.left(length))) << length;
    for (int place = 0; place < whole.size(); ++place) {
        for (const char value : {'\0', '\x05', '\x7f', '\xff'}) {
            QByteArray damaged = whole;
            damaged[place] = value;
            examine(damaged);
        }
    }
}

namespace {

// These files exist both locally and on the board.
const std::pair<const char *, QByteArray> JAVA_FILES[] = {
    {"Top.class", JavaClass{.name = "Top"}.bytes()},
    {"a/Main.class", JavaClass().bytes()},
    {"a/Hidden.class", JavaClass{.name = "a/Hidden", .flags = 0}.bytes()},
    {"a/damaged.class", JavaClass().bytes().left(60)},
    {"lib/b.jar", zip_file({{"META-INF/MANIFEST.MF", "x"},
                            {"b/One.class", JavaClass{.name = "b/One"}.bytes()},
                            {"b/Two.class", JavaClass{.name = "b/Two"}.bytes()},
                            {"b/Main.class", JavaClass().bytes()}})},
    {"lib/damaged.jar", zip_file({{"b/Three.class", JavaClass{.name = "b/Three"}.bytes()}}).left(100)},
    {"lib/no.jar", "x"},
};

class JavaPrograms : public ProgramLanguages {
protected:
    QComboBox *main_class() const { return find<QComboBox>("combo_main_class"); }
    QStringList found() const {
        QStringList classes;
        for (int i = 0; i < main_class()->count(); ++i)
            classes += main_class()->itemText(i);
        return classes;
    }
    QProgressDialog *dialog() const { return wizard->findChild<QProgressDialog *>(); }
    bool is_ready() const {
        return TabBench::wait_for([&] { return !dialog() && main_class()->isEnabled(); });
    }
};

} // namespace

TEST_F(JavaPrograms, ClassesAreFoundOnTheBoard) {
    for (const auto &[path, content] : JAVA_FILES)
        board.write_file(std::string("/home/qn/programs/test/bin/") + path, content.toStdString());
    json places = context.scripts.run_packed("java_main_classes", {"/home/qn/programs/test/bin"});
    std::sort(places["a.Main"].begin(), places["a.Main"].end());
    EXPECT_EQ(
        places,
        json({{"Top", {"."}}, {"a.Main", {"a", "lib/b.jar"}}, {"b.One", {"lib/b.jar"}}, {"b.Two", {"lib/b.jar"}}}));

    const KnownProgram stored = store("java", {{"java.main_class", "my.Own"}}, {"/usr/bin/java", {}, {}, "."});
    open("java", stored);
    ASSERT_TRUE(TabBench::wait_for([&] { return dialog(); }));
    ASSERT_TRUE(is_ready());
    EXPECT_THAT(found(), ElementsAre("Top", "a.Main", "b.One", "b.Two", "my.Own"));
    EXPECT_EQ(main_class()->currentText(), "my.Own");
}

TEST_F(JavaPrograms, ClassesCanBeTypedIfTheSearchFails) {
    const KnownProgram stored = store("java", {{"java.main_class", "my.Own"}}, {"/usr/bin/java", {}, {}, "."});
    board.set_run("java_main_classes.py", {.exit_code = 3, .errors = "<no>"});
    ProgramPageLanguage *page = open("java", stored);
    ASSERT_TRUE(TabBench::wait_for([&] { return dialog(); }));
    ASSERT_TRUE(is_ready());
    EXPECT_EQ(find<QLabel>("label_main_class_error")->text(), "<b>Error:</b> Script error 3: &lt;no&gt;");
    EXPECT_TRUE(page->isComplete());

    board.set_run("java_main_classes.py", {.ends = CannedRun::Ends::when_killed});
    page = open("java", stored);
    ASSERT_TRUE(TabBench::wait_for([&] { return dialog(); }));
    ASSERT_TRUE(board.wait_for([&] { return board.calls("spawn_process").size() == 2; }));
    dialog()->findChild<QPushButton *>()->click();
    ASSERT_TRUE(is_ready());
    EXPECT_EQ(main_class()->currentText(), "my.Own");
    EXPECT_TRUE(page->isComplete());
    EXPECT_TRUE(board.wait_for([&] { return board.calls("kill_process").size() == 1; }));
}

TEST_F(JavaPrograms, ClassesAreFoundInTheFilesToUpload) {
    const QTemporaryDir folder;
    std::vector<Upload> uploads{{folder.filePath("gone.class"), "gone.class"}};
    for (const auto &[path, content] : JAVA_FILES) {
        QDir(folder.path()).mkpath(QFileInfo(path).path());
        ASSERT_EQ(replace_file(folder.filePath(path), content), std::nullopt);
        uploads.push_back({folder.filePath(path), path});
    }
    EXPECT_THAT(get_main_classes_from_class_or_jar(uploads), ElementsAre("Top", "a.Main", "b.One", "b.Two"));

    wizard = std::make_unique<ProgramWizardNew>(&bench.tabs, ProgramWizardContext{context, versions});
    wizard->open();
    wizard->setField("language", find_language("java")->id);
    wizard->next();
    for (const auto &[file, classes, chosen] :
         {std::tuple("Top.class", QStringList{"Top"}, "Top"),
          std::tuple("lib/b.jar", QStringList{"Top", "a.Main", "b.One", "b.Two"}, "")}) {
        QTimer::singleShot(0, wizard.get(), [path = folder.filePath(file)] {
            auto *dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
            dialog->setDirectory(QFileInfo(path).path());
            dialog->findChild<QLineEdit *>("fileNameEdit")->setText(QFileInfo(path).fileName());
            static_cast<QDialog *>(dialog)->accept();
        });
        find<QPushButton>("button_add_files")->click();
        wizard->next();
        ASSERT_TRUE(is_ready());
        EXPECT_EQ(found(), classes);
        EXPECT_EQ(main_class()->currentText(), chosen);
        EXPECT_EQ(wizard->currentPage()->isComplete(), *chosen != 0);
        wizard->back();
    }
}

TEST_F(JavaPrograms, ClassPathBeginsWithTheFilesOfTheProgram) {
    ProgramPageLanguage *page =
        open("java", {}, {"Main.class", "a/X.class", "a/Y.class", "lib/a.jar", "readme.txt", "t/x.properties"});
    main_class()->setEditText("Main");
    const QString bin = "/home/qn/programs/test/bin/";
    EXPECT_THAT(page->command()->arguments, ElementsAre("-cp",
                                                        QStringList{bin, bin + "a", bin + "a", bin + "lib/a.jar",
                                                                    bin + "t", "/usr/quenlo/bindings/java/Quenlo.jar"}
                                                            .join(':'),
                                                        "Main"));

    find<QCheckBox>("check_show_class_path")->setChecked(true);
    find<QPushButton>("button_add_class_path_entry")->click();
    auto *dialog = page->findChild<QInputDialog *>();
    ASSERT_TRUE(dialog);
    EXPECT_EQ(dialog->comboBoxItems().join(' '), ". a lib lib/a.jar t /usr/quenlo/bindings/java/Quenlo.jar");
    dialog->setTextValue("new");
    dialog->accept();
    auto *list = find<QListWidget>("list_class_path");
    EXPECT_EQ(list->currentItem()->text(), "new");
    list->setCurrentRow(0);
    find<QPushButton>("button_remove_class_path_entry")->click();
    EXPECT_EQ(list->count(), 6) << "only the selected one";
}
