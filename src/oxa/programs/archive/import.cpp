#include "oxa/programs/archive/import.h"

#include <set>

#include <QFileInfo>
#include <QPushButton>

#include "core/attempt.h"
#include "oxa/board/clean_up.h"
#include "oxa/board/power.h"
#include "oxa/board/temporary_directory.h"
#include "oxa/programs/busy_dialog.h"
#include "plugin_system/messages.h"
#include "widgets/controls.h"
#include "widgets/file_edit.h"

namespace oxa {

static std::vector<ListedProgram> list_archive(const QString &path, const Session &session) {
    std::vector<ListedProgram> programs = read_program_archive(path);
    std::set<QString> on_board;
    for (const ListedProgram &program :
         attempt("Could not get existing program list:\n\n", [&] { return list_programs(session); }))
        on_board.insert(program.identifier);
    for (ListedProgram &program : programs)
        program.is_on_board = on_board.contains(program.identifier);
    return programs;
}

static void run_import(const BusyDialog &dialog, const Session &session, const ScriptRunner &scripts,
                       const QString &source, const QStringList &identifiers) {
    TemporaryDirectory temporary(session, scripts, USER);
    const QString directory = attempt("Could not create import directory:\n\n", [&] {
        return scripts.run("import_directory", {}, {.user = USER, .environment = temporary.environment()}).trimmed();
    });

    const QString target = directory + "/archive.qnrqa";
    {
        const File file = attempt("Could not open target file " + target + ": ", [&] {
            return File::create(session, target, 0644, USER,
                                QuorbOXA::FILE_FLAG_EXCLUSIVE | QuorbOXA::FILE_FLAG_REPLACE);
        });
        upload(source, file, dialog.show("Step 2 of 4: Uploading archive", QFileInfo(source).size()));
    }

    dialog.show("Step 3 of 4: Extracting archive");
    try {
        attempt("Could not extract archive:\n\n",
                [&] { scripts.run("import_extract", QStringList{directory} + identifiers); });
    } catch (...) {
        clean_up([&] { scripts.run("import_cancel", {"/home/qn/extracted-" + QFileInfo(directory).fileName()}); });
        throw;
    }

    // From here on the import happens at the board's next boot, whenever that is.

    dialog.show("Step 4 of 4: Rebooting OXA Quorb");
    dialog.hide_soon();
    attempt("Could not reboot OXA Quorb to finish program import:\n\n", [&] { reboot(session, scripts); });
    temporary.keep(); // the reboot would interrupt the removal, and empties /tmp anyway
}

OXATabImportExportImport::OXATabImportExportImport(const BoardContext &board)
    : OXATab(board),
      archive_(new FileEdit("Open Archive")),
      programs_(
          new ProgramChooser(board.session, named(new QPushButton("Import and Reboot"), "Import"), "Import Error")) {
    archive_->set_filter("Quenlo OXA-Quorb Archives(*.qnrqa);;All Files(*)");
    add_row(this, "Archive:", archive_);
    archive_->findChild<QPushButton *>()->setObjectName("button_browse_archive");
    programs_->add_status_column();
    programs_->set_refreshable(false);
    add_row(this, "Programs:", programs_);

    connect(archive_, &FileEdit::path_changed, this,
            [this] { programs_->set_refreshable(!archive_->path().isEmpty()); });
    connect(archive_, &FileEdit::path_chosen, this, &OXATabImportExportImport::refresh_program_list);
    connect(programs_, &ProgramChooser::refresh_wanted, this, &OXATabImportExportImport::refresh_program_list);
    connect(programs_, &ProgramChooser::chosen, this, &OXATabImportExportImport::import_archive);
    connect(programs_, &ProgramChooser::refreshing_changed, archive_, &FileEdit::setDisabled);
}

void OXATabImportExportImport::refresh_program_list() {
    if (!archive_->path().isEmpty())
        programs_->refresh([path = archive_->path(), session = board.session] { return list_archive(path, session); });
}

void OXATabImportExportImport::import_archive(const QStringList &identifiers) {
    if (archive_->path().isEmpty())
        return;
    run_behind_dialog(
        this, "Import Archive", "Step 1 of 4: Creating import directory",
        [session = board.session, scripts = board.scripts, source = archive_->path(),
         identifiers](const BusyDialog &dialog) { run_import(dialog, session, scripts, source, identifiers); },
        Ignore(), [](const Failure &failure) { show_error("Import Error", failure.text()); }, Ignore());
}

} // namespace oxa
