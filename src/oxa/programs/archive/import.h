#pragma once

#include "oxa/oxa_tab.h"
#include "oxa/programs/archive/program_chooser.h"

class FileEdit;

namespace oxa {

// Page to import programs from a local archive to the board.
class OXATabImportExportImport final : public OXATab {
    Q_OBJECT

public:
    explicit OXATabImportExportImport(const BoardContext &board);

    void tab_on_focus() override { refresh_program_list(); }
    void tab_off_focus() override {}

private:
    void refresh_program_list();
    void import_archive(const QStringList &identifiers);

    FileEdit *const archive_;
    ProgramChooser *const programs_;
};

} // namespace oxa
