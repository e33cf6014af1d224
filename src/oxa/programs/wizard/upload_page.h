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

    // Runs f when the board has got its last file and has tidied up, also if the wizard was cancelled before.
    void when_ended(std::function<void()> f);
    const std::optional<KnownProgram> &uploaded_program() const { return uploaded_; } // a new one, once it is complete

private:
    void start() override;
    void start_new();

    std::optional<KnownProgram> uploaded_;
    std::shared_ptr<void> end_; // runs f as soon as neither the page nor its job has it any more
};

} // namespace oxa
