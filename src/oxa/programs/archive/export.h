#pragma once

#include "oxa/oxa_tab.h"
#include "oxa/programs/archive/program_chooser.h"

namespace oxa {

// Page to export programs from the board to a local archive.
class OXATabImportExportExport final : public OXATab {
    Q_OBJECT

public:
    explicit OXATabImportExportExport(const BoardContext &board);

    void tab_on_focus() override { refresh_program_list(); }
    void tab_off_focus() override {}

private:
    void refresh_program_list();
    void export_archive(const QStringList &identifiers);

    ProgramChooser *const programs_;
    QString last_directory_;
};

} // namespace oxa
