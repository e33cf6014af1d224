#pragma once

#include "oxa/programs/wizard/transfer_page.h"

namespace oxa {

// Makes a program on the board of all that the wizard's pages have asked for. A program that there is already only
// gets new files.
class ProgramPageUpload final : public ProgramPageTransfer {
    Q_OBJECT

public:
    explicit ProgramPageUpload(const QString &title_prefix);

    void initializePage() override;

    const std::optional<KnownProgram> &uploaded_program() const { return uploaded_; } // a new one, once it is complete

private:
    void start() override;
    void start_new();

    std::optional<KnownProgram> uploaded_;
};

} // namespace oxa
