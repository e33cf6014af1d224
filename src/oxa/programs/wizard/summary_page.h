#pragma once

#include <QTextBrowser>

#include "oxa/programs/wizard/program_wizard.h"

namespace oxa {

// Page with all settings of a new program.
class ProgramPageSummary final : public ProgramPage {
    Q_OBJECT

public:
    explicit ProgramPageSummary(const QString &title_prefix);

    void initializePage() override;

private:
    QTextBrowser *const summary_;
};

} // namespace oxa
