#include <QComboBox>
#include <QFileDialog>
#include <QInputDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTreeWidget>
#include <QWizard>

#include "oxa/board/program.h"
#include "oxa/board/text.h"
#include "tests/oxa/tab_of_board.h"

namespace {

// The board's program tab, with the programs "greenhouse", "doorbell" and "blink".
struct ProgramTab : OxaTab {
    void open_tab() {
        page = open("tab_program")->findChild<QWidget *>("tab_program");
        programs = page->findChild<QTreeWidget *>("tree_programs");
        list = programs->parentWidget();
        wait_for_refresh(list);
    }

    // Selects the program with this name and returns its pane.
    QWidget *select(const QString &name) {
        programs->setCurrentItem(programs->findItems(name, Qt::MatchExactly).value(0));
        QWidget *pane = page->findChild<QStackedWidget *>("stacked_container")->currentWidget();
        wait_for_refresh(pane);
        return pane;
    }

    static void wait_for_refresh(QWidget *widget) {
        EXPECT_TRUE(
            TabBench::wait_for([&] { return widget->findChild<QPushButton *>("button_refresh")->isEnabled(); }));
    }

    static QString text(QWidget *pane, const char *label) { return pane->findChild<QLabel *>(label)->text(); }

    static void click(QWidget *pane, const char *button) {
        auto *found = pane->findChild<QPushButton *>(button);
        EXPECT_TRUE(TabBench::wait_for([&] { return found->isEnabled(); })) << button;
        found->click();
    }

    // Clicks a button of the open message box or dialog.
    void answer(const QString &button) {
        for (QPushButton *found : QApplication::activeModalWidget()->findChildren<QPushButton *>()) {
            if (found->text().remove('&') == button) {
                found->click();
                return QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
            }
        }
        ADD_FAILURE() << "no button " << button.toStdString();
    }

    // Chooses a path in the next file dialog.
    void choose(const QString &path) {
        QTimer::singleShot(0, &bench.tabs, [path] {
            auto *dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
            if (dialog->fileMode() == QFileDialog::Directory)
                dialog->setDirectory(path);
            else
                dialog->selectFile(path);
            static_cast<QDialog *>(dialog)->accept();
        });
    }

    QStringList rows() const {
        QStringList rows;
        for (int row = 0; row < programs->topLevelItemCount(); ++row)
            rows += programs->topLevelItem(row)->text(0) + ": " + programs->topLevelItem(row)->text(1);
        return rows;
    }

    QWidget *page = nullptr, *list = nullptr;
    QTreeWidget *programs = nullptr;
};

// Returns all rows of a tree, with child rows indented.
QStringList rows_of(const QAbstractItemModel &model, const QModelIndex &parent = {}, const QString &indent = {}) {
    QStringList rows;
    for (int row = 0; row < model.rowCount(parent); ++row) {
        const QModelIndex index = model.index(row, 0, parent);
        rows += indent + index.data().toString() + ", " + index.siblingAtColumn(1).data().toString();
        rows += rows_of(model, index, indent + "  ");
    }
    return rows;
}

QStringList rows_of(QWidget *pane, const char *tree) {
    return rows_of(*pane->findChild<QTreeView *>(tree)->model());
}

std::string repeat(const std::string &text, int times) {
    std::string repeated;
    while (times-- > 0)
        repeated += text;
    return repeated;
}

void select_rows(QWidget *pane, const char *tree, const QStringList &names) {
    auto *view = pane->findChild<QTreeView *>(tree);
    view->clearSelection();
    for (const QString &name : names) {
        const auto found = view->model()->match(view->model()->index(0, 0), Qt::DisplayRole, name, 1,
                                                Qt::MatchExactly | Qt::MatchRecursive);
        ASSERT_EQ(found.size(), 1) << name.toStdString();
        view->selectionModel()->select(found[0], QItemSelectionModel::Select | QItemSelectionModel::Rows);
    }
}

} // namespace

TEST_F(ProgramTab, ListsProgramsByTheirFirstUpload) {
    open_tab();
    const QStringList expected = {"Greenhouse: Exited", "Türklingel: Killed", "Blink: Stopped"};
    EXPECT_TRUE(TabBench::wait_for([&] { return rows() == expected; })) << rows().join(' ').toStdString();
    EXPECT_EQ(page->findChildren<QWidget *>("group_general").size(), 1) << "the others haven't been seen";
    QWidget *pane = select("Greenhouse");
    EXPECT_EQ(text(pane, "label_identifier"), "greenhouse");
    EXPECT_EQ(text(pane, "label_language"), "Python");
    EXPECT_EQ(text(pane, "label_description"), "Watches the temperature in the greenhouse.");
    EXPECT_EQ(text(pane, "label_current_scheduler_state"), "Stopped, no automatic program start");
    EXPECT_EQ(text(pane, "label_stdout_target"), "Continuous Log File");
    EXPECT_EQ(text(pane, "label_stderr_target"), "Standard Output");
    EXPECT_EQ(text(pane->findChild<QWidget *>("group_schedule"), "label_start_mode"), "Never");
    EXPECT_EQ(text(select("Türklingel"), "label_stdin_source"), "Pipe");
}

// There are a dozen version scripts. On a slow link, they would delay the program's page.
TEST_F(ProgramTab, ReadsVersionsOneByOneAfterTheProgram) {
    board.set_run("gcc_versions.sh", {.ends = simulated_oxa::CannedRun::Ends::when_killed});
    open_tab();
    const auto started = [this] {
        QStringList scripts;
        for (const auto &call : board.calls("spawn_process"))
            scripts += QString::fromStdString(call.arguments["executable_string_id"]).section('/', -1);
        return scripts;
    };
    ASSERT_TRUE(TabBench::wait_for([&] { return started().contains("gcc_versions.sh"); }));
    EXPECT_EQ(started().filter(QRegularExpression("walk|logs_list")).size(), 2);
    QWidget *pane = select("Greenhouse");
    click(pane, "button_refresh");
    wait_for_refresh(pane);

    // A version script that never ends affects only its own language.
    const auto shows_version = [](QWidget *pane) {
        return TabBench::wait_for([&] { return text(pane, "label_version") != "Fetching Versions..."; });
    };
    EXPECT_TRUE(shows_version(pane));
    QStringList versions = started().filter("_versions.sh");
    versions.sort();
    EXPECT_EQ(versions, QStringList({"gcc_versions.sh", "python_versions.sh"}));
    EXPECT_TRUE(shows_version(select("Türklingel")));
}

TEST_F(ProgramTab, ShowsTheResultOfTheLastRun) {
    open_tab();
    QWidget *pane = select("Blink");
    EXPECT_EQ(text(pane, "label_program_current_state"), "Not running");
    EXPECT_EQ(text(pane, "label_last_program_start"), "Never started");
    const struct {
        int state, exit_code;
        QString status, text;
    } CASES[] = {
        {QuorbOXA::PROCESS_STATE_KILLED, 9, "Killed", "Not running, last run was killed (signal: 9) on "},
        {QuorbOXA::PROCESS_STATE_ERROR, 127, "Error", "Executable does not exist on "},
        {QuorbOXA::PROCESS_STATE_EXITED, 0, "Exited", "Not running, last run exited normally on "},
        {QuorbOXA::PROCESS_STATE_EXITED, 3, "Exited", "Not running, last run exited with an error (exit code: 3) on "},
        {QuorbOXA::PROCESS_STATE_STOPPED, 19, "Suspended", "Suspended on "},
    };
    for (const auto &[state, exit_code, status, expected] : CASES) {
        board.set_last_run("blink", state, exit_code);
        EXPECT_TRUE(TabBench::wait_for([&, start = expected] {
            return text(pane, "label_program_current_state").startsWith(start);
        })) << text(pane, "label_program_current_state").toStdString();
        EXPECT_EQ(rows().last(), "Blink: " + status);
    }
}

TEST_F(ProgramTab, StartsAProgramSendsInputAndEndsIt) {
    open_tab();
    QWidget *pane = select("Türklingel");
    auto *input = pane->findChild<QLineEdit *>("edit_stdin_pipe_input");
    EXPECT_FALSE(input->isEnabled());
    EXPECT_FALSE(pane->findChild<QPushButton *>("button_kill_process")->isEnabled());
    click(pane, "button_start_program");
    EXPECT_FALSE(pane->findChild<QPushButton *>("button_start_program")->isEnabled()) << "for a double click";
    ASSERT_TRUE(TabBench::wait_for([&] { return input->isEnabled(); }));
    EXPECT_EQ(rows()[1], "Türklingel: Running");
    EXPECT_FALSE(pane->findChild<QPushButton *>("button_start_program")->isEnabled());

    for (const char *name : {"Zoë", "Max"}) {
        input->setText(name);
        click(pane, "button_send_stdin_pipe_input");
        EXPECT_EQ(input->text(), "");
    }
    const auto log = [&] {
        std::string text;
        for (const auto &file : std::filesystem::directory_iterator(board.folder() / "home/qn/programs/doorbell/log"))
            text += board.read_file("/home/qn/programs/doorbell/log/" + file.path().filename().string());
        return text;
    };
    EXPECT_TRUE(TabBench::wait_for([&] {
        return log().find("Zoë is at the door\nMax is at the door\n") != std::string::npos;
    })) << log();

    click(pane, "button_kill_process");
    EXPECT_TRUE(TabBench::wait_for([&] { return rows()[1] == "Türklingel: Killed"; }));
    EXPECT_FALSE(input->isEnabled());
}

TEST_F(ProgramTab, ShowsWhyTheBoardRefuses) {
    open_tab();
    QWidget *pane = select("Blink");
    board.fail("start_program", {.error_code = QuorbOXA::ERROR_CODE_NO_MORE_DATA});
    click(pane, "button_start_program");
    EXPECT_TRUE(bench.take_message().startsWith("Could not start program [Blink]:\n\nCould not start program object"));

    board.fail("get_programs", {.error_code = QuorbOXA::ERROR_CODE_NO_MORE_DATA});
    click(list, "button_refresh");
    wait_for_refresh(list);
    EXPECT_EQ(rows(), QStringList());
    click(list, "button_refresh");
    wait_for_refresh(list);
    EXPECT_EQ(rows().size(), 3);
}

TEST_F(ProgramTab, DeletesAProgramOnlyAfterConfirmation) {
    open_tab();
    select("Türklingel");
    click(list, "button_delete");
    answer("Cancel");
    EXPECT_EQ(rows().size(), 3);

    board.fail("purge_program", {.error_code = QuorbOXA::ERROR_CODE_ACCESS_DENIED});
    click(list, "button_delete");
    answer("OK");
    EXPECT_TRUE(bench.take_message().startsWith("Could not delete program [Türklingel]:\n\n"));
    wait_for_refresh(list);
    EXPECT_EQ(rows().size(), 3);
    EXPECT_EQ(programs->selectedItems().value(0)->text(0), "Türklingel");

    // The user selects another program while this one is being deleted.
    board.fail("purge_program", {.delay = std::chrono::milliseconds(500)});
    click(list, "button_delete");
    answer("OK");
    select("Blink");
    EXPECT_TRUE(TabBench::wait_for([&] { return rows().size() == 2; }));
    EXPECT_EQ(programs->selectedItems().value(0)->text(0), "Blink");

    for (int left = 1; left >= 0; --left) {
        if (left == 1) // the answer is lost
            board.fail("purge_program", {.no_answer = true});
        if (left == 0) // another client was faster
            board.fail("purge_program", {.error_code = QuorbOXA::ERROR_CODE_PROGRAM_IS_PURGED});
        click(list, "button_delete");
        answer("OK");
        EXPECT_TRUE(TabBench::wait_for([&] { return rows().size() == left; }));
        EXPECT_FALSE(bench.tabs.findChild<QMessageBox *>());
    }
    EXPECT_FALSE(std::filesystem::exists(board.folder() / "home/qn/programs/doorbell"));
    EXPECT_FALSE(page->findChild<QPushButton *>("button_delete")->isEnabled());
    EXPECT_TRUE(page->findChild<QWidget *>("widget_help")->isVisible());
}

TEST_F(ProgramTab, ManagesTheFilesOfAProgram) {
    const std::string bin = "/home/qn/programs/blink/bin/";
    board.write_file(bin + "a/b/c.txt", "abc");
    board.write_file(bin + "d.txt", "12345");
    board.write_file(bin + "gr\xFCn", "not UTF-8");
    std::filesystem::remove(board.folder() / bin.substr(1) / "Makefile");
    std::filesystem::remove(board.folder() / bin.substr(1) / "blink.c");
    open_tab();
    QWidget *pane = select("Blink");
    EXPECT_EQ(rows_of(pane, "tree_files"),
              QStringList({"a, 3 Bytes", "  b, 3 Bytes", "    c.txt, 3 Bytes", "d.txt, 5 Bytes"}));
    EXPECT_TRUE(text(pane->findChild<QWidget *>("group_files"), "label_left_out").endsWith(": 1 file or directory."));

    // Renames the selected file.
    const auto rename = [&](const QString &name) {
        click(pane, "button_rename_file");
        static_cast<QInputDialog *>(QApplication::activeModalWidget())->setTextValue(name);
        answer("Rename");
    };
    select_rows(pane, "tree_files", {"d.txt"});
    rename("a");
    EXPECT_EQ(bench.take_message(), "The new file name is already in use.");
    rename("../d.txt");
    EXPECT_TRUE(bench.take_message().startsWith("A file name cannot be empty"));
    board.write_file(bin + "0.txt", "written meanwhile");
    rename("0.txt");
    EXPECT_TRUE(bench.take_message().startsWith("Could not rename file:\n\n"));
    EXPECT_TRUE(TabBench::wait_for([&] { return rows_of(pane, "tree_files").value(0) == "0.txt, 17 Bytes"; }));
    EXPECT_EQ(board.read_file(bin + "0.txt"), "written meanwhile");
    std::filesystem::remove(board.folder() / (bin + "0.txt").substr(1));
    click(pane, "button_refresh");
    wait_for_refresh(pane);
    select_rows(pane, "tree_files", {"d.txt"});
    const QString odd = QString("d") + QChar(QChar::ReplacementCharacter); // valid UTF-8, too
    rename(odd);
    EXPECT_TRUE(TabBench::wait_for([&] { return rows_of(pane, "tree_files").last() == odd + ", 5 Bytes"; }));
    rename("0.txt");
    EXPECT_TRUE(TabBench::wait_for([&] { return rows_of(pane, "tree_files")[0] == "0.txt, 5 Bytes"; }));
    EXPECT_EQ(board.read_file(bin + "0.txt"), "12345");

    click(pane, "button_change_file_permissions");
    QApplication::activeModalWidget()->findChild<QCheckBox *>("check_other_write")->click();
    answer("Okay");
    EXPECT_TRUE(TabBench::wait_for([&] {
        return std::filesystem::status(board.folder() / bin.substr(1) / "0.txt").permissions() ==
               std::filesystem::perms(0646);
    }));

    select_rows(pane, "tree_files", {"a", "c.txt"});
    click(pane, "button_delete_files");
    answer("OK");
    EXPECT_TRUE(TabBench::wait_for([&] { return rows_of(pane, "tree_files") == QStringList("0.txt, 5 Bytes"); }));
    const auto runs = board.calls("spawn_process");
    const auto deletion = std::ranges::find_if(
        runs, [](const auto &run) { return run.arguments["executable_string_id"] == "/usr/local/scripts/delete.py"; });
    ASSERT_NE(deletion, runs.end());
    EXPECT_EQ(deletion->arguments["arguments_list_id"], json({"[]", "[\"" + bin + "a\"]"}));
    EXPECT_EQ(deletion->arguments["uid"], 1000);
}

// The first list may have been read before the file was renamed.
TEST_F(ProgramTab, ListsTheFilesAgainIfARenameEndsDuringARefresh) {
    open_tab();
    QWidget *pane = select("Blink");
    const auto lists = [&] {
        return std::ranges::count_if(board.calls("spawn_process"), [](const auto &run) {
            return run.arguments["executable_string_id"] == "/usr/local/scripts/walk.py";
        });
    };
    const auto before = lists();
    select_rows(pane, "tree_files", {"blink.c"});
    click(pane, "button_rename_file");
    static_cast<QInputDialog *>(QApplication::activeModalWidget())->setTextValue("new.c");
    answer("Rename");
    click(pane, "button_refresh");
    EXPECT_TRUE(TabBench::wait_for([&] { return lists() == before + 2; }));
}

TEST_F(ProgramTab, GroupsTheLogsByTheTimeOfTheirRun) {
    const std::string log = "/home/qn/programs/blink/log/";
    for (const char *name :
         {"2016-04-08T100000_1460109600000000_stdout.log", "2016-04-08T100000_1460109600500000+2_stderr.log",
          "notes_stdout.log", "a_b_stdout.log", "a_999999999999999999_stdout.log"})
        board.write_file(log + name, "on\n");
    board.write_file(log + "continuous_stdout.log", "\n\n  on\noff\n");
    open_tab();
    QWidget *pane = select("Blink");
    const QDateTime time = QDateTime::fromSecsSinceEpoch(1460109600);
    EXPECT_EQ(rows_of(pane, "tree_logs"),
              QStringList({"Continuous, 11 Bytes", "  stdout.log, 11 Bytes", time.toString("yyyy-MM-dd") + ", 6 Bytes",
                           "  " + time.toString("HH:mm:ss") + ", 6 Bytes", "    stdout.log, 3 Bytes",
                           "    stderr.log, 3 Bytes"}));

    auto *tree = pane->findChild<QTreeView *>("tree_logs");
    tree->setCurrentIndex(tree->model()->index(0, 0));
    EXPECT_TRUE(tree->isExpanded(tree->currentIndex()));
    EXPECT_FALSE(pane->findChild<QPushButton *>("button_view_log")->isEnabled());
    tree->setCurrentIndex(tree->model()->index(0, 0, tree->currentIndex()));
    const std::string lines = repeat("on\noff\r\n" + std::string(100, 'x') + '\n', 10'000);
    const std::string whole = "\n\n  " + lines + '\xC3'; // first byte of a letter that is still being written
    board.write_file(log + "continuous_stdout.log", whole);
    click(pane, "button_view_log");
    QWidget *view = QApplication::activeModalWidget();
    auto *content = view->findChild<QPlainTextEdit *>("edit_content");
    const QString shown = QString::fromStdString(lines).remove('\r');
    EXPECT_TRUE(TabBench::wait_for([&] { return content->toPlainText() == shown; }));
    EXPECT_EQ(content->textCursor().position(), 0);
    EXPECT_EQ(text(view, "label_date_time"), "Continuous (stdout.log)");

    const QTemporaryDir folder;
    QFile saved(folder.filePath("on.log"));
    choose(saved.fileName());
    click(view, "button_save");
    EXPECT_TRUE(TabBench::wait_for([&] { return saved.exists(); }));
    ASSERT_TRUE(saved.open(QIODevice::ReadOnly));
    EXPECT_EQ(saved.readAll().toStdString(), whole);
    answer("Close");

    tree->setCurrentIndex(tree->model()->index(1, 0));
    click(pane, "button_delete_logs");
    answer("OK");
    EXPECT_TRUE(TabBench::wait_for([&] { return rows_of(pane, "tree_logs").size() == 2; }));
}

TEST_F(ProgramTab, HidesProcessSettingsOfWebInterfaces) {
    for (const oxa::Program &program : oxa::Program::all(oxa::Session(QuorbOXA("oxa", bench.ipcon)))) {
        if (program.identifier() == "greenhouse")
            program.set_option("python.start_mode", "web_interface");
    }
    open_tab();
    QWidget *pane = select("Greenhouse");
    QStringList visible;
    for (const char *group : {"group_general", "group_status", "group_logs", "group_files", "group_language",
                              "group_arguments", "group_stdio", "group_schedule"}) {
        if (pane->findChild<QWidget *>(group)->isVisible())
            visible += group;
    }
    EXPECT_EQ(visible, QStringList({"group_general", "group_files", "group_language"}));
    EXPECT_EQ(rows()[0], "Greenhouse: N/A");

    // A process that was started before can still be killed.
    board.set_last_run("greenhouse", QuorbOXA::PROCESS_STATE_RUNNING, 0);
    auto *kill = pane->findChild<QPushButton *>("button_kill_process");
    EXPECT_TRUE(TabBench::wait_for([&] { return kill->isVisible() && kill->isEnabled(); }));
}

TEST_F(ProgramTab, ShowsInvalidUtf8ButNeverWritesItBack) {
    for (const oxa::Program &program : oxa::Program::all(oxa::Session(QuorbOXA("oxa", bench.ipcon)))) {
        const oxa::Session &session = program.session();
        if (program.identifier() == "blink")
            session.call("", &QuorbOXA::set_custom_program_option_value, program.id(),
                         oxa::on_board(session, QString("name")).id(),
                         session.get("", &QuorbOXA::allocate_string, 3, "Bl\xEF").id());
    }
    open_tab();
    const QString name = QString("Bl") + QChar(QChar::ReplacementCharacter);
    EXPECT_TRUE(TabBench::wait_for([&] { return rows().last() == name + ": Stopped"; }));
    QWidget *pane = select(name);
    click(pane, "button_edit_general");
    answer("Finish");
    EXPECT_TRUE(bench.take_message().startsWith("Could not update name of program ["));
    click(pane, "button_edit_general");
    QApplication::activeModalWidget()->findChild<QLineEdit *>("edit_name")->setText("Blink");
    answer("Finish");
    EXPECT_TRUE(TabBench::wait_for([&] { return rows().last() == "Blink: Stopped"; }));
}

// Otherwise, the next edit would start with the old values.
TEST_F(ProgramTab, RetriesAfterALostAnswer) {
    open_tab();
    QWidget *pane = select("Blink");
    click(pane, "button_edit_general");
    QApplication::activeModalWidget()->findChild<QLineEdit *>("edit_name")->setText("Lighthouse");
    board.fail("get_program_schedule", {.no_answer = true});
    answer("Finish");
    wait_for_refresh(pane);
    EXPECT_EQ(text(pane, "label_name"), "Lighthouse");
}

TEST_F(ProgramTab, EditsAProgramAndUploadsFiles) {
    open_tab();
    QWidget *pane = select("Blink");
    click(pane, "button_edit_general");
    QApplication::activeModalWidget()->findChild<QLineEdit *>("edit_name")->setText("Lighthouse");
    answer("Finish");
    EXPECT_TRUE(TabBench::wait_for([&] { return rows()[2] == "Lighthouse: Stopped"; }));

    const QTemporaryDir folder;
    select_rows(pane, "tree_files", {"blink.c"});
    choose(folder.path());
    click(pane, "button_download_files");
    EXPECT_FALSE(pane->findChild<QPushButton *>("button_edit_general")->isEnabled());
    QWidget *wizard = QApplication::activeModalWidget();
    click(wizard, "button_start_download");
    EXPECT_TRUE(TabBench::wait_for([&] { return QFileInfo::exists(folder.filePath("blink.c")); }));
    static_cast<QDialog *>(wizard)->reject();
    EXPECT_TRUE(pane->findChild<QPushButton *>("button_edit_general")->isEnabled());
}

TEST_F(ProgramTab, ListsTheFilesAfterACancelledUpload) {
    open_tab();
    QWidget *pane = select("Blink");
    const QTemporaryDir folder;
    QStringList names;
    for (const auto &[name, size] : {std::pair("a", 1), std::pair("b", 30'000'000)}) {
        QFile file(folder.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(QByteArray(size, 'x')) == size);
        names += '"' + file.fileName() + '"';
    }
    click(pane, "button_upload_files");
    auto *wizard = qobject_cast<QWizard *>(QApplication::activeModalWidget());
    QTimer::singleShot(0, wizard, [&] {
        auto *dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
        dialog->findChild<QLineEdit *>("fileNameEdit")->setText(names.join(' '));
        static_cast<QDialog *>(dialog)->accept();
    });
    click(wizard, "button_add_files");
    wizard->next();
    click(wizard, "button_start_upload");
    auto *progress = wizard->findChild<QProgressBar *>("progress_file");
    ASSERT_TRUE(TabBench::wait_for([&] { return progress->value() > 0 && progress->value() < progress->maximum(); }));
    wizard->reject();
    EXPECT_TRUE(TabBench::wait_for([&] { return rows_of(pane, "tree_files").contains("a, 1 Bytes"); }));
    EXPECT_TRUE(rows_of(pane, "tree_files").filter("b, ").isEmpty());
}

TEST_F(ProgramTab, ShowsANewProgramAtOnce) {
    open_tab();
    click(list, "button_new");
    auto *wizard = qobject_cast<QWizard *>(QApplication::activeModalWidget());
    wizard->findChild<QLineEdit *>("edit_name")->setText("Map");
    wizard->findChild<QComboBox *>("combo_language")->setCurrentText("JavaScript (Browser/Node.js)");
    while (wizard->nextId() != -1) {
        EXPECT_TRUE(TabBench::wait_for([&] { return wizard->button(QWizard::NextButton)->isEnabled(); }));
        wizard->next();
    }
    click(wizard, "button_start_upload");
    EXPECT_TRUE(TabBench::wait_for([&] { return wizard->button(QWizard::FinishButton)->isEnabled(); }));
    answer("Finish");
    EXPECT_EQ(programs->selectedItems().value(0), programs->topLevelItem(3));
    EXPECT_TRUE(TabBench::wait_for([&] { return rows()[3] == "Map: N/A"; }));
}

TEST_F(ProgramTab, CanBeClosedAtAnyTime) {
    open_tab();
    QWidget *pane = select("Türklingel");
    click(pane, "button_start_program");
    click(pane, "button_refresh");
    click(list, "button_refresh");
    wait_for_refresh(list);
    pane = select("Türklingel");
    click(pane, "button_edit_general");
    EXPECT_TRUE(QApplication::activeModalWidget());
    bench.close("oxa");
    EXPECT_TRUE(TabBench::wait_for([] { return !QApplication::activeModalWidget(); }));
    EXPECT_TRUE(board.wait_for([&] { return board.sessions() == 0 && board.references() == 0; }));
}
