#include "oxa/programs/panes/main_info.h"

#include <QGridLayout>
#include <QHBoxLayout>
#include <QScrollBar>

#include "core/async_call.h"
#include "core/job.h"
#include "oxa/programs/panes/value_row.h"
#include "oxa/programs/program_texts.h"
#include "oxa/programs/wizard/arguments_page.h"
#include "oxa/programs/wizard/general_page.h"
#include "oxa/programs/wizard/language_page.h"
#include "oxa/programs/wizard/schedule_page.h"
#include "oxa/programs/wizard/stdio_page.h"
#include "oxa/programs/wizard/wizards.h"
#include "plugin_system/messages.h"

namespace oxa {

namespace {

using Board = QuorbOXA;

constexpr int INTERNAL_ERROR = 125, CANNOT_EXECUTE = 126, DOES_NOT_EXIST = 127; // exit codes in the state ERROR

QString run_text(const ProgramStatus &status) {
    if (!status.last_run)
        return "Not running";
    const ProcessState &state = status.last_run->state;
    const QString date = timestamp_to_date_at_time(state.timestamp);
    switch (state.state) {
    case Board::PROCESS_STATE_RUNNING:
        return "Running since " + date;
    case Board::PROCESS_STATE_ERROR:
        switch (state.exit_code) {
        case INTERNAL_ERROR:
            return "Internal error occurred on " + date;
        case CANNOT_EXECUTE:
            return "Could not be executed on " + date;
        case DOES_NOT_EXIST:
            return "Executable does not exist on " + date;
        }
        return "Unknown error occurred on " + date;
    case Board::PROCESS_STATE_EXITED:
        if (state.exit_code == 0)
            return "Not running, last run exited normally on " + date;
        return QString("Not running, last run exited with an error (exit code: %1) on %2")
            .arg(state.exit_code)
            .arg(date);
    case Board::PROCESS_STATE_KILLED:
        return QString("Not running, last run was killed (signal: %1) on %2").arg(state.exit_code).arg(date);
    case Board::PROCESS_STATE_STOPPED:
        return "Suspended on " + date;
    }
    return "Unknown since " + date;
}

QString last_start_text(const ProgramStatus &status) {
    return status.last_run ? timestamp_to_date_at_time(status.last_run->timestamp) : "Never started";
}

QString scheduler_text(const ProgramStatus &status) {
    switch (status.scheduler_state) {
    case Board::PROGRAM_SCHEDULER_STATE_STOPPED:
        return "Stopped, no automatic program start";
    case Board::PROGRAM_SCHEDULER_STATE_RUNNING:
        return "Running";
    }
    return "<unknown>";
}

QString last_change_text(const ProgramStatus &status) {
    return timestamp_to_date_at_time(status.scheduler_timestamp);
}

QString message_text(const ProgramStatus &status) {
    return status.scheduler_message.isEmpty() ? "None" : status.scheduler_message;
}

} // namespace

ProgramInfoMain::ProgramInfoMain(const BoardContext &board, ExecutableVersions &versions, WatchedProgram &program)
    : board_(board),
      versions_(versions),
      watched_(program),
      program_(program.known()),
      status_(program.status()),
      progress_(new QProgressBar),
      refresh_(make_button("Refresh", "button_refresh",
                           [this] {
                               watched_.read(WatchedProgram::EVERYTHING);
                               logs_->refresh();
                               files_->refresh();
                           })),
      scroll_area_(new QScrollArea) {
    progress_->setObjectName("progress");
    progress_->setRange(0, 0);
    progress_->setTextVisible(false);
    auto *content = new QWidget;
    scroll_area_->setObjectName("scroll_area");
    scroll_area_->setWidgetResizable(true);
    scroll_area_->setWidget(content);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    auto *top = new QHBoxLayout; // in one row, so that the content doesn't move when the progress bar appears
    top->addWidget(progress_);
    top->addWidget(refresh_);
    layout->addLayout(top);
    layout->addWidget(scroll_area_);

    auto *groups = new QVBoxLayout(content);
    add_general(groups);
    add_status(groups);
    add_listings(groups);
    add_language(groups);
    add_arguments(groups);
    add_stdio(groups);
    add_schedule(groups);

    connect(&program, &WatchedProgram::changed, this, &ProgramInfoMain::update_ui_state);
    update_ui_state();
}

ProgramInfoMain::Group ProgramInfoMain::make_group(const QString &title, const QString &name) {
    auto *box = new QGroupBox(title);
    box->setObjectName(name);
    return {box};
}

void ProgramInfoMain::Group::add(QWidget *widget) const {
    auto *grid = static_cast<QGridLayout *>(box->layout());
    grid->addWidget(widget, grid->rowCount(), 0, 1, 2);
}

void ProgramInfoMain::Group::add(const QList<QPushButton *> &buttons) const {
    auto *row = new QWidget;
    auto *layout = new QHBoxLayout(row);
    layout->setContentsMargins(0, 0, 0, 0);
    for (QPushButton *button : buttons)
        layout->addWidget(button);
    add(row);
}

void ProgramInfoMain::add_text(Group &group, const QString &title, const QString &title_name, const QString &name,
                               std::function<Text()> text) {
    texts_.emplace_back(add_value(group.form, title, title_name, name), std::move(text));
}

QPushButton *ProgramInfoMain::make_button(const QString &text, const QString &name, std::function<void()> on_click) {
    auto *button = new QPushButton(text);
    button->setObjectName(name);
    connect(button, &QPushButton::clicked, this, std::move(on_click));
    return button;
}

QPushButton *ProgramInfoMain::make_edit_button(const QString &name, int page_id,
                                               std::function<ProgramPage *()> make_page) {
    edit_buttons_.push_back(make_button("Edit", name, [this, page_id, make_page] {
        ProgramPage *page = make_page();
        auto *wizard = new ProgramWizardEdit(this, {board_, versions_}, program_, files_->available_files(),
                                             files_->available_directories());
        wizard->setPage(page_id, page);
        open_wizard(wizard, [this, page](int result) {
            if (result != QDialog::Accepted)
                return;
            wizard_open_ = true; // until all changes are written: another wizard would start with the old values
            apply_program_changes(this, program_, page->changes(), [this] {
                wizard_open_ = false;
                watched_.read(WatchedProgram::EVERYTHING);
            });
        });
    }));
    return edit_buttons_.back();
}

void ProgramInfoMain::add_general(QLayout *layout) {
    Group general = make_group("General Information", "group_general");
    const auto option = [this](const QString &name) { return program_.info.options.text(name); };
    const auto time = [this](const QString &name) {
        return timestamp_to_date_at_time(program_.info.options.number(name));
    };
    add_text(general, "Name:", "label_2", "label_name", [this] { return program_.name(); });
    add_text(general, "Identifier:", "label", "label_identifier", [this] { return program_.info.identifier; });
    add_text(general, "Language:", "label_3", "label_language", [this] {
        const Language *language = language_of(program_.info.options);
        return language ? language->display_name : "<unknown>";
    });
    add_text(general, "Description:", "label_4", "label_description", [=] { return option("description"); });
    add_text(general, "First Upload:", "label_8", "label_first_upload", [=] { return time("first_upload"); });
    add_text(general, "Last Edit:", "label_12", "label_last_edit", [=] { return time("last_edit"); });
    general.add(
        {make_edit_button("button_edit_general", ProgramWizard::PAGE_GENERAL, [] { return new ProgramPageGeneral; })});
    layout->addWidget(general.box);
}

void ProgramInfoMain::add_status(QLayout *layout) {
    const auto from_status = [this](QString (*text)(const ProgramStatus &)) {
        return [this, text] { return status_ ? text(*status_) : QString(); };
    };
    Group status = make_group("Status", "group_status");

    Group program = make_group("Program", "groupBox_2");
    add_text(program, "Current State:", "label_10", "label_program_current_state", from_status(run_text));
    add_text(program, "Last Start:", "label_35", "label_last_program_start", from_status(last_start_text));
    start_ = make_button("Start", "button_start_program", [this] {
        act("Start Error", "Could not start program [%1]", [program = program_.program] { program.start(); });
    });
    const auto make_signal_button = [this](const QString &text, const QString &name, int signal) {
        return make_button(text, name, [=, this] {
            act(text + " Error", "Could not " + text.toLower() + " current process of program [%1]",
                [process = status_->last_run->process, signal] { process.kill(signal); });
        });
    };
    exit_ = make_signal_button("Exit", "button_exit_process", Board::PROCESS_SIGNAL_TERMINATE);
    kill_ = make_signal_button("Kill", "button_kill_process", Board::PROCESS_SIGNAL_KILL);
    program.add({start_, exit_, kill_});
    status.add(program.box);

    Group scheduler = make_group("Scheduler", "groupBox");
    add_text(scheduler, "Current State:", "label_7", "label_current_scheduler_state", from_status(scheduler_text));
    add_text(scheduler, "Last State Change:", "label_5", "label_last_scheduler_state_change",
             from_status(last_change_text));
    add_text(scheduler, "Last Message:", "label_13", "label_last_scheduler_message", from_status(message_text));
    continue_ = make_button("Continue", "button_continue_schedule", [this] {
        act("Schedule Error", "Could not continue schedule of program [%1]",
            [program = program_.program] { program.continue_schedule(); });
    });
    scheduler.add({continue_});
    status.add(scheduler.box);
    layout->addWidget(status.box);
    status_group_ = status.box;
}

void ProgramInfoMain::add_listings(QLayout *layout) {
    const auto add = [&](ProgramInfoListing *listing, const QString &title, const QString &kind) {
        const Group group = make_group(title, "group_" + kind);
        group.add(listing);
        layout->addWidget(group.box);
        connect(listing, &ProgramInfoListing::refreshing_changed, this, &ProgramInfoMain::update_ui_state);
        connect(listing, &ProgramInfoListing::download_wanted, this,
                [this, kind](const QString &directory, const std::vector<Download> &files) {
                    download(kind, directory, files);
                });
        return group.box;
    };
    logs_ = new ProgramInfoLogs(board_, program_.info.root_directory);
    files_ = new ProgramInfoFiles(board_, program_.info.root_directory);
    process_groups_.push_back(add(logs_, "Logs", "logs"));
    add(files_, "Files", "files");
    connect(files_, &ProgramInfoFiles::upload_wanted, this, &ProgramInfoMain::upload_files);
}

void ProgramInfoMain::add_language(QLayout *layout) {
    const Language *language = language_of(program_.info.options);
    if (!language)
        return;
    const Group group = make_group(QString(language->display_name) + " Configuration", "group_language");
    language_ = new ProgramInfoLanguage(*language, versions_, board_);
    language_action_ = make_button("", "button_language_action", [this] {
        if (const auto action = language_->action())
            action->run();
    });
    group.add(language_);
    group.add({make_edit_button("button_edit_language", ProgramWizard::page_of(*language),
                                [language] { return make_language_page(*language, ""); }),
               language_action_});
    layout->addWidget(group.box);
}

void ProgramInfoMain::add_arguments(QLayout *layout) {
    // Omits the first items, which come from the language's settings.
    const auto editable = [this](const QStringList &items, const QString &offset) {
        return items.mid(int(std::max<qint64>(0, program_.info.options.number(offset)))).join('\n');
    };
    Group group = make_group("Arguments and Environment", "group_arguments");
    add_text(group, "Arguments:", "label_6", "label_arguments",
             [=, this] { return editable(program_.info.command.arguments, "editable_arguments_offset"); });
    group.form.add_line("line");
    show_environment_ = new QCheckBox("Show Environment");
    connect(show_environment_, &QCheckBox::toggled, this, &ProgramInfoMain::update_ui_state);
    group.form.add_field(show_environment_, "check_show_environment");
    add_text(group, "Environment:", "label_environment_title", "label_environment", [=, this]() -> Text {
        if (!show_environment_->isChecked())
            return {};
        return editable(program_.info.command.environment, "editable_environment_offset");
    });
    group.add({make_edit_button("button_edit_arguments", ProgramWizard::PAGE_ARGUMENTS,
                                [] { return new ProgramPageArguments; })});
    layout->addWidget(group.box);
    process_groups_.push_back(group.box);
}

void ProgramInfoMain::add_stdio(QLayout *layout) {
    Group stdio = make_group("Stdio Redirection", "group_stdio");
    const auto add_file = [this](Group &group, const QString &name, Redirection ProgramInfo::*stream) {
        add_text(group, "File:", name + "_title", name, [=, this]() -> Text {
            const Redirection &redirection = program_.info.*stream;
            if (redirection.kind != Board::PROGRAM_STDIO_REDIRECTION_FILE)
                return {};
            return redirection.file_name;
        });
    };
    const auto add_stream = [&](const QString &title, const QString &box_name, const QString &title_name,
                                const QString &name, const std::vector<BoardChoice> &(*choices)(),
                                Redirection ProgramInfo::*stream) {
        Group group = make_group(title, box_name);
        add_text(group, name == "stdin" ? "Source:" : "Target:", title_name,
                 "label_" + name + (name == "stdin" ? "_source" : "_target"),
                 [=, this] { return name_of(choices(), (program_.info.*stream).kind); });
        stdio.add(group.box);
        return group;
    };

    Group input =
        add_stream("Standard Input", "groupBox_4", "label_9", "stdin", input_redirections, &ProgramInfo::input);
    input_ = new QLineEdit;
    send_line_ = make_button("Send Line", "button_send_stdin_pipe_input", [this] { send_line(); });
    connect(input_, &QLineEdit::returnPressed, send_line_, &QPushButton::click);
    input_->setObjectName("edit_stdin_pipe_input");
    auto *line = new QWidget;
    line->setFocusProxy(input_);
    auto *line_layout = new QHBoxLayout(line);
    line_layout->setContentsMargins(0, 0, 0, 0);
    line_layout->addWidget(input_);
    line_layout->addWidget(send_line_);
    input_widgets_ = input.form.add("Input:", "label_stdin_pipe_input_title", line, "");
    add_file(input, "label_stdin_file", &ProgramInfo::input);
    Group output =
        add_stream("Standard Output", "groupBox_5", "label_17", "stdout", output_redirections, &ProgramInfo::output);
    add_file(output, "label_stdout_file", &ProgramInfo::output);
    Group errors =
        add_stream("Standard Error", "groupBox_6", "label_11", "stderr", error_redirections, &ProgramInfo::errors);
    add_file(errors, "label_stderr_file", &ProgramInfo::errors);
    stdio.add({make_edit_button("button_edit_stdio", ProgramWizard::PAGE_STDIO, [] { return new ProgramPageStdio; })});
    layout->addWidget(stdio.box);
    process_groups_.push_back(stdio.box);
}

void ProgramInfoMain::add_schedule(QLayout *layout) {
    Group group = make_group("Schedule", "group_schedule");
    const auto only_for = [this](int mode, const QString &text) {
        return program_.info.schedule.start_mode == mode ? Text(text) : Text();
    };
    add_text(group, "Mode:", "label_14", "label_start_mode", [this] {
        const bool started_once = program_.info.options.flag("started_once_after_upload");
        return name_of(start_modes(), program_.info.schedule.start_mode) +
               (started_once ? " (was started once after upload)" : "");
    });
    add_text(group, "Interval:", "label_start_interval_title", "label_start_interval", [=, this] {
        return only_for(Board::PROGRAM_START_MODE_INTERVAL, QString("%1 seconds").arg(program_.info.schedule.interval));
    });
    add_text(group, "Fields:", "label_start_fields_title", "label_start_fields",
             [=, this] { return only_for(Board::PROGRAM_START_MODE_CRON, program_.info.schedule.fields); });
    add_text(group, "Continue After Error:", "label_continue_after_error_title", "label_continue_after_error",
             [this]() -> Text {
                 if (program_.info.schedule.start_mode == Board::PROGRAM_START_MODE_NEVER)
                     return {};
                 return program_.info.schedule.continue_after_error ? "Enabled" : "Disabled";
             });
    group.add({make_edit_button("button_edit_schedule", ProgramWizard::PAGE_SCHEDULE,
                                [] { return new ProgramPageSchedule; })});
    layout->addWidget(group.box);
    process_groups_.push_back(group.box);
}

void ProgramInfoMain::showEvent(QShowEvent *event) {
    QWidget::showEvent(event);
    if (event->spontaneous()) // the window was restored from the task bar
        return;
    if (!std::exchange(shown_before_, true)) {
        logs_->refresh();
        files_->refresh();
    }
    watched_.read(WatchedProgram::EVERYTHING);
}

bool ProgramInfoMain::is_refreshing() const {
    return watched_.is_reading_everything() || logs_->is_refreshing() || files_->is_refreshing();
}

void ProgramInfoMain::update_ui_state() {
    // Keeps the scroll position: disabling a focused button moves the focus, and the area scrolls to the next button.
    const int scrolled = scroll_area_->verticalScrollBar()->value();
    const bool refreshing = is_refreshing(), free = !refreshing && !wizard_open_;
    if (!refreshing && shown_before_)
        versions_.read_all(board_.scripts); // not earlier: so many requests would delay what the user is waiting for
    progress_->setVisible(refreshing);
    refresh_->setText(refreshing ? "Refreshing..." : "Refresh");
    refresh_->setEnabled(free);
    for (QPushButton *button : edit_buttons_)
        button->setEnabled(free);
    logs_->set_blocked(!free);
    files_->set_blocked(!free);

    const bool stopped = status_ && status_->scheduler_state == Board::PROGRAM_SCHEDULER_STATE_STOPPED;
    const bool is_running = watched_.is_running(), can_order = free && status_ && !watched_.is_ordered();
    start_->setEnabled(can_order && !is_running);
    exit_->setEnabled(can_order && is_running);
    kill_->setEnabled(can_order && is_running);
    continue_->setEnabled(can_order && stopped && program_.info.schedule.start_mode != Board::PROGRAM_START_MODE_NEVER);

    for (const auto &[row, text] : texts_)
        set_value(row, text());
    const bool has_process = !has_program_start_mode_web_interface(program_.info.options);
    for (QWidget *group : process_groups_)
        group->setVisible(has_process);
    status_group_->setVisible(has_process || is_running); // a process from before an edit may still be running
    show_all(input_widgets_, program_.info.input.kind == Board::PROGRAM_STDIO_REDIRECTION_PIPE);
    input_->setEnabled(free && is_running);
    send_line_->setEnabled(free && is_running);
    if (language_) {
        language_->show(program_);
        const auto action = language_->action();
        language_action_->setVisible(action.has_value());
        language_action_->setText(action ? action->text : "");
    }
    scroll_area_->verticalScrollBar()->setValue(scrolled);
}

void ProgramInfoMain::act(const QString &title, const QString &failure, std::function<void()> f) {
    watched_.order(std::move(f), tell_failure(title, failure.arg(program_.name())));
}

void ProgramInfoMain::send_line() {
    const QString text = input_->text();
    input_->clear();
    // A separate queue keeps the lines in order, and blocks no other calls while the program doesn't read its input.
    async_call(
        this, [process = status_->last_run->process, text] { process.streams().input.write(text.toUtf8() + '\n'); },
        Ignore{},
        [this, text,
         tell = tell_failure("Pipe Input Error", QString("Could not write to stdin of current process of program [%1]")
                                                     .arg(program_.name()))](const Failure &failure) {
            if (input_->text().isEmpty())
                input_->setText(text);
            tell(failure);
        },
        {.queue = board_.tab.device_info()->uid + "/" + program_.info.identifier});
}

void ProgramInfoMain::open_wizard(ProgramWizard *wizard, std::function<void(int result)> on_finished) {
    wizard_open_ = true;
    update_ui_state();
    wizard->setAttribute(Qt::WA_DeleteOnClose);
    connect(wizard, &QDialog::finished, this, [this, on_finished = std::move(on_finished)](int result) {
        wizard_open_ = false;
        on_finished(result);
        update_ui_state();
    });
    wizard->open();
}

void ProgramInfoMain::upload_files() {
    auto *wizard = new ProgramWizardUpload(this, {board_, versions_}, program_, upload_directory_);
    wizard->when_ended([files = QPointer(files_)] { deliver(files.data(), [files] { files->refresh(); }); });
    open_wizard(wizard, [this, wizard](int) {
        upload_directory_ = wizard->last_directory();
        watched_.read(WatchedProgram::EVERYTHING);
    });
}

void ProgramInfoMain::download(const QString &kind, const QString &directory, const std::vector<Download> &files) {
    open_wizard(new ProgramWizardDownload(this, {board_, versions_}, program_, kind, directory, files), [](int) {});
}

} // namespace oxa
