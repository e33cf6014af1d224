#include "oxa/programs/archive/export.h"

#include <QDateTime>
#include <QDir>
#include <QLocale>
#include <QPushButton>

#include "core/attempt.h"
#include "core/resources.h"
#include "oxa/board/temporary_directory.h"
#include "oxa/programs/busy_dialog.h"
#include "plugin_system/messages.h"
#include "widgets/controls.h"
#include "widgets/utilities.h"

namespace oxa {

static void run_export(const BusyDialog &dialog, const Session &session, const ScriptRunner &scripts,
                       const QStringList &identifiers, const QString &target) {
    const TemporaryDirectory temporary(session, scripts, ROOT);
    const QString directory = attempt("Could not archive selected programs:\n\n", [&] {
        return scripts.run("export", identifiers, {.environment = temporary.environment()}).trimmed();
    });
    const QString path = directory + "/archive.qnrqa";
    const File archive =
        attempt("Could not open source file " + path + ": ", [&] { return File::open(session, path); });
    download(archive, target, dialog.show("Step 2 of 2: Downloading archive", archive.info().length));
    dialog.end_cancelling(); // the file is complete; only the cleanup on the board remains
}

OXATabImportExportExport::OXATabImportExportExport(const BoardContext &board)
    : OXATab(board),
      programs_(new ProgramChooser(board.session, named(new QPushButton("Export")), "Export Error")),
      last_directory_(get_home_path()) {
    add_row(this, "Programs:", programs_);
    connect(programs_, &ProgramChooser::refresh_wanted, this, &OXATabImportExportExport::refresh_program_list);
    connect(programs_, &ProgramChooser::chosen, this, &OXATabImportExportExport::export_archive);
}

void OXATabImportExportExport::refresh_program_list() {
    programs_->refresh([session = board.session] { return list_programs(session); });
}

void OXATabImportExportExport::export_archive(const QStringList &identifiers) {
    const QString name =
        "oxa-quorb-export-" + QLocale::c().toString(QDateTime::currentDateTime(), "yyyyMMdd-HHmmss") + ".qnrqa";
    const QPointer<OXATabImportExportExport> alive(this);
    const QString target = get_save_file_name(window(), "Save Archive", QDir(last_directory_).filePath(name),
                                              "Quenlo OXA-Quorb Archive(*.qnrqa)");
    if (!alive || target.isEmpty())
        return;
    last_directory_ = QFileInfo(target).path();
    run_behind_dialog(
        this, "Export Archive", "Step 1 of 2: Archiving selected programs",
        [session = board.session, scripts = board.scripts, identifiers, target](const BusyDialog &dialog) {
            run_export(dialog, session, scripts, identifiers, target);
        },
        [] { show_information("Export Success", "Selected programs successfully exported."); },
        [](const Failure &failure) { show_error("Export Error", failure.text()); }, Ignore());
}

} // namespace oxa
