#include "oxa/import_export.h"

#include <QVBoxLayout>

#include "oxa/programs/archive/export.h"
#include "oxa/programs/archive/import.h"
#include "oxa/status/system_logs.h"

namespace oxa {

OXATabImportExport::OXATabImportExport(const BoardContext &board)
    : OXATab(board), pages_(new QTabWidget), focus_(new FocusRouter(pages_)) {
    pages_->setObjectName("tab_widget");
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(pages_);
    focus_->add_page(new OXATabImportExportSystemLogs(board), "System Logs");
    focus_->add_page(new OXATabImportExportImport(board), "Import");
    focus_->add_page(new OXATabImportExportExport(board), "Export");
}

} // namespace oxa
