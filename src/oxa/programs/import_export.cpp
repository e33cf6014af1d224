#include "oxa/programs/import_export.h"

namespace oxa {

OXATabImportExport::OXATabImportExport(const BoardContext &board) : OXATab(board) {}

void OXATabImportExport::tab_on_focus() {}

void OXATabImportExport::tab_off_focus() {}

} // namespace oxa
