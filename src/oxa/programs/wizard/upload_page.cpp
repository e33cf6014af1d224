#include "oxa/programs/wizard/upload_page.h"

#include <set>

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>

#include "core/attempt.h"
#include "oxa/board/clean_up.h"
#include "oxa/board/file_changes.h"
#include "oxa/programs/compile_dialog.h"
#include "oxa/programs/wizard/arguments_page.h"
#include "oxa/programs/wizard/compiled_page.h"
#include "oxa/programs/wizard/files_page.h"
#include "oxa/programs/wizard/schedule_page.h"
#include "oxa/programs/wizard/stdio_page.h"

namespace oxa {

namespace {

class Uploader final : public FileCopier {
public:
    // executable is the file that the program starts, relative to the folder, or empty. It is made executable.
    Uploader(const BoardContext &board, const QString &executable)
        : session_(board.session), scripts_(board.scripts), executable_(executable) {}

    void set_folder(const QString &folder) { folder_ = folder; }

    FileFacts begin(const Transfer &file) override {
        const QFileInfo source(file.source);
        attempt("Could not open source file " + file.source + ": ", [&] {
            if (source.exists() && !source.isFile()) // e.g. a pipe, which has no end
                throw std::runtime_error("It is not a regular file");
            QFile opened(file.source);
            if (!opened.open(QIODevice::ReadOnly))
                throw std::runtime_error(opened.errorString().toStdString());
        });
        if (const QString inner = file.target.section('/', 0, -2); !inner.isEmpty() && !created_.contains(inner)) {
            const QString folder = folder_ + inner;
            attempt("Could not create target directory " + folder + ": ",
                    [&] { create_directory(session_, folder, 0755, USER); });
            created_.insert(inner);
        }
        return {source.size(), source.lastModified().toSecsSinceEpoch()};
    }

    // Keeps an existing file until the new one is complete.
    bool copy(const Transfer &file, bool replace, const Progress &progress) override {
        const QString target = folder_ + file.target;
        const QString written = replace ? target + ".quorbv-upload" : target;
        std::optional<File> opened;
        try {
            opened = open(file, written, replace);
            if (!opened)
                return false;
            progress(0);
            upload(file.source, *opened, progress);
            if (replace)
                attempt("Could not replace target file " + target + ": ",
                        [&] { scripts_.run("rename", {written, target, "replace"}, {.user = USER}); });
        } catch (...) {
            if (opened || replace) // otherwise the file may belong to someone else
                remove(written);
            throw;
        }
        return true;
    }

    FileFacts existing(const Transfer &file) const override {
        const FileInfo info = File::open(session_, folder_ + file.target).info();
        return {info.length, info.modification_time};
    }

private:
    std::optional<File> open(const Transfer &file, const QString &path, bool replace) const {
        const bool is_executable = (QFile::permissions(file.source) & 0x1011) != 0 ||
                                   (!executable_.isEmpty() && QDir::cleanPath(file.target) == executable_) ||
                                   (replace && is_executable_there(file));
        const auto create = [&](int more_flags) {
            return File::create(session_, path, is_executable ? 0755 : 0644, USER,
                                QuorbOXA::FILE_FLAG_EXCLUSIVE | more_flags);
        };
        const auto replace_any = [&] { return create(QuorbOXA::FILE_FLAG_REPLACE); };
        try {
            if (replace)
                return replace_any();
            // If the answer gets lost, the file exists, but stays open for writing, since its id is unknown. A program
            // can't be started while it is open for writing, so replace_any() creates the file again.
            return session_.retry([&] { return create(0); },
                                  [&] { return is_empty_there(file) ? std::optional(replace_any()) : std::nullopt; });
        } catch (const BoardError &error) {
            if (error.code == QuorbOXA::ERROR_CODE_ALREADY_EXISTS && !replace)
                return {};
            throw std::runtime_error(
                QString("Could not open target file %1: %2").arg(path, error.what()).toStdString());
        }
    }

    // Windows has no executable permission, so a file from Windows inherits it from the one that it replaces.
    bool is_executable_there(const Transfer &file) const {
        const std::optional<FileInfo> info = info_there(file);
        return info && (info->permissions & 0111) != 0;
    }

    bool is_empty_there(const Transfer &file) const {
        const std::optional<FileInfo> info = info_there(file);
        return info && info->length == 0;
    }

    std::optional<FileInfo> info_there(const Transfer &file) const {
        try {
            return File::open(session_, folder_ + file.target).info();
        } catch (const BoardError &) { // no such file
            return {};
        }
    }

    void remove(const QString &path) const {
        clean_up([&] { remove_files(scripts_, {path}, {}, USER); });
    }

    const Session session_;
    const ScriptRunner scripts_;
    const QString executable_;
    QString folder_;
    std::set<QString> created_;
};

// Settings of a new program, collected before it is created.
struct Plan {
    QString identifier;
    ProgramPageLanguage::Options options;
    std::vector<Upload> uploads;
    std::optional<Command> command;
    int language_arguments = 0, language_variables = 0; // number of items in command before the user's
    std::optional<ProgramPageStdio::Redirections> redirections;
    std::optional<ProgramPageCompiled::Build> build;
    std::optional<Schedule> schedule;
    bool starts_once = false;

    int steps() const {
        return 3 + int(uploads.size()) + (command ? 2 : 0) + bool(redirections) + bool(schedule) + starts_once + 1;
    }
};

void set_options(const Program &program, const ProgramPageLanguage::Options &options) {
    for (const auto &[name, value] : options)
        program.set_option(name, value);
}

// Returns an error message, or an empty text.
QString compile_uploaded(const TransferTask &task, const ScriptRunner &scripts, const QString &folder,
                         const ProgramPageCompiled::Build &build) {
    task.next_step("Executing " + tools_of_build_script(build.script) + "...");
    try {
        const ScriptResult result = compile(scripts, build.script, folder, build.arguments);
        if (!result.output.isEmpty())
            task.log(result.output, TransferTask::preformatted);
        if (result.exit_code != 0)
            return QString("Could not compile source code: exit code %1").arg(result.exit_code);
    } catch (const std::exception &error) {
        return QString("Could not execute %1 helper script: %2").arg(build.script.section('_', 0, 0), error.what());
    }
    task.log("...done");
    return {};
}

// Returns false if the program couldn't be compiled. It then gets no schedule.
bool make_program(const TransferTask &task, const Program &program, const Plan &plan, Uploader &uploader,
                  const ScriptRunner &scripts) {
    task.next_step("Setting custom options...");
    set_options(program, plan.options);
    task.log("...done");

    task.next_step("Uploading files...", false);
    const QString folder = program.root_directory() + "/bin/";
    uploader.set_folder(folder);
    task.copy(plan.uploads, uploader);

    if (plan.command) {
        task.next_step("Setting command...");
        program.set_command(*plan.command);
        task.log("...done");
        task.next_step("Setting more custom options...");
        set_options(program, {{"editable_arguments_offset", plan.language_arguments},
                              {"editable_environment_offset", plan.language_variables}});
        task.log("...done");
    }
    if (plan.redirections) {
        task.next_step("Setting stdio redirection...");
        const auto &[input, output, errors] = *plan.redirections;
        program.set_redirections(input, output, errors);
        task.log("...done");
    }
    if (plan.build) {
        const QString warning = compile_uploaded(task, scripts, folder + plan.command->working_directory, *plan.build);
        if (!warning.isEmpty()) {
            task.log("...warning: " + warning, TransferTask::bold);
            return false;
        }
    }
    if (plan.schedule) {
        task.next_step("Setting schedule...");
        program.set_schedule(*plan.schedule);
        task.log("...done");
    }
    if (plan.starts_once) {
        task.next_step("Starting...");
        set_options(program, {{"started_once_after_upload", true}});
        program.start();
        task.log("...done");
    }
    return true;
}

} // namespace

ProgramPageUpload::ProgramPageUpload(const QString &title_prefix)
    : ProgramPageTransfer({"Upload", "for this program", "Could not open target file: %1", false}, title_prefix) {}

void ProgramPageUpload::initializePage() {
    ProgramPageTransfer::initializePage();
    set_formatted_sub_title(edited() ? "Upload new files for the {language} program [{name}]."
                                     : "Upload the {language} program [{name}].");
}

void ProgramPageUpload::when_ended(std::function<void()> f) {
    end_ = std::shared_ptr<void>(nullptr, [f = std::move(f)](void *) { f(); });
}

void ProgramPageUpload::start() {
    if (!edited())
        return start_new();
    const auto uploads = qobject_cast<ProgramPageFiles *>(wizard()->page(ProgramWizard::PAGE_FILES))->get_uploads();
    const auto uploader = std::make_shared<Uploader>(program_wizard().context.board, "");
    uploader->set_folder(edited()->info.root_directory + "/bin/");
    run(1 + int(uploads.size()) + 1, [uploads, uploader, end = end_](const TransferTask &task) {
        require_clean_up();
        task.next_step("Uploading files...", false, 0);
        task.copy(uploads, *uploader);
        task.finish("Upload successful!");
    });
}

void ProgramPageUpload::start_new() {
    const ProgramWizard &wizard = program_wizard();
    const Language &language = *wizard.language();
    const qint64 now = QDateTime::currentSecsSinceEpoch();
    Plan plan{.identifier = get_field("identifier").toString(),
              .options = {{"name", get_field("name")},
                          {"language", language.api_name},
                          {"description", get_field("description")},
                          {"first_upload", now},
                          {"last_edit", now}}};
    if (const auto *files = wizard.visited<ProgramPageFiles>(ProgramWizard::PAGE_FILES))
        plan.uploads = files->get_uploads();
    if (const auto *page = wizard.visited<ProgramPageLanguage>(ProgramWizard::page_of(language))) {
        const auto options = page->options();
        plan.options.insert(plan.options.end(), options.begin(), options.end());
        plan.command = page->command();
        if (const auto *compiled = qobject_cast<const ProgramPageCompiled *>(page))
            plan.build = compiled->build();
    }
    QString executable;
    if (plan.command) {
        plan.language_arguments = plan.command->arguments.size();
        plan.language_variables = plan.command->environment.size();
        executable = QDir::cleanPath(plan.command->working_directory + '/' + plan.command->executable);
        if (const auto *arguments = wizard.visited<ProgramPageArguments>(ProgramWizard::PAGE_ARGUMENTS)) {
            plan.command->arguments += arguments->get_arguments();
            plan.command->environment += arguments->get_environment();
        }
    }
    if (const auto *stdio = wizard.visited<ProgramPageStdio>(ProgramWizard::PAGE_STDIO))
        plan.redirections = stdio->redirections();
    if (const auto *schedule = wizard.visited<ProgramPageSchedule>(ProgramWizard::PAGE_SCHEDULE)) {
        plan.schedule = schedule->schedule();
        plan.starts_once = schedule->starts_once();
    }

    const BoardContext &board = wizard.context.board;
    const auto uploader = std::make_shared<Uploader>(board, executable);
    const auto keep = in_gui_thread(this, [this](const KnownProgram &program) { uploaded_ = program; });
    run(plan.steps(), [=, session = board.session, scripts = board.scripts](const TransferTask &task) {
        require_clean_up();
        task.next_step("Defining new program...", true, 0);
        const Program program = Program::define(session, plan.identifier);
        try {
            task.log("...done");
            const bool is_fine = make_program(task, program, plan, *uploader, scripts);
            keep(KnownProgram{program, program.info()});
            task.finish(is_fine ? "Upload successful!" : "Upload finished with 1 warning!");
        } catch (...) {
            clean_up([&] { program.purge(); }); // leaves no incomplete program after a failure or cancellation
            throw;
        }
    });
}

} // namespace oxa
