#pragma once

#include "oxa/programs/wizard/transfer_page.h"

namespace oxa {

// Creates a program on the board from the settings of the wizard's pages. For an existing one, only uploads new files.
class ProgramPageUpload final : public ProgramPageTransfer {
    Q_OBJECT

public:
    explicit ProgramPageUpload(const QString &title_prefix);

    void initializePage() override;

    // Calls f when the upload has ended and temporary files are removed, even if the wizard was cancelled before.
    void when_ended(std::function<void()> f);
    const std::optional<KnownProgram> &uploaded_program() const { return uploaded_; } // once a new program is complete

private:
    void start() override;
    void start_new();

    std::optional<KnownProgram> uploaded_;
    std::shared_ptr<void> end_; // calls f when both the page and its job have released it
};

} // namespace oxa
