#pragma once

#include "oxa/programs/wizard/transfer_page.h"

namespace oxa {

// Downloads files or logs of a program to a local folder.
class ProgramPageDownload final : public ProgramPageTransfer {
    Q_OBJECT

public:
    // kind: "files" or "logs"
    ProgramPageDownload(const QString &kind, const QString &directory, const std::vector<Download> &downloads);

    void initializePage() override;

private:
    void start() override;

    const QString kind_, directory_;
    const std::vector<Download> downloads_;
};

} // namespace oxa
