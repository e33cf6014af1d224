#pragma once

#include "oxa/programs/transfer.h"
#include "oxa/programs/wizard/program_wizard.h"

namespace oxa {

class ProgramPageFiles;
class ProgramPageUpload;

// Create a new wizard for each use:
//
//     auto *wizard = new ProgramWizardNew(this, context);
//     wizard->setAttribute(Qt::WA_DeleteOnClose);
//     connect(wizard, &QDialog::finished, this, [this, wizard] {
//         if (const auto program = wizard->uploaded_program())
//             add(*program);
//     });
//     wizard->open();

// Asks for the settings and files of a new program, and creates it on the board.
class ProgramWizardNew final : public ProgramWizard {
    Q_OBJECT

public:
    ProgramWizardNew(QWidget *parent, const ProgramWizardContext &context);

    int nextId() const override;
    QStringList available_files() const override;
    QStringList available_directories() const override;

    std::optional<KnownProgram> uploaded_program() const; // nullopt until it is complete

private:
    ProgramPageFiles *const files_;
    ProgramPageUpload *const upload_;
};

// Changes one aspect of a program. The caller adds the page for it, and passes the page's changes() to
// apply_program_changes() if the wizard is accepted.
class ProgramWizardEdit final : public ProgramWizard {
    Q_OBJECT

public:
    ProgramWizardEdit(QWidget *parent, const ProgramWizardContext &context, const KnownProgram &program,
                      const QStringList &available_files, const QStringList &available_directories);

    int nextId() const override { return -1; }
    QStringList available_files() const override { return files_; }
    QStringList available_directories() const override { return directories_; }

private:
    const QStringList files_, directories_;
};

// Adds files to a program.
class ProgramWizardUpload final : public ProgramWizard {
    Q_OBJECT

public:
    ProgramWizardUpload(QWidget *parent, const ProgramWizardContext &context, const KnownProgram &program,
                        const QString &last_directory);

    int nextId() const override;
    bool upload_successful() const;
    void when_ended(std::function<void()> f); // see ProgramPageUpload
    QString last_directory() const;           // initial directory for the next wizard of this program

private:
    ProgramPageFiles *const files_;
    ProgramPageUpload *const upload_;
};

// Downloads files or logs of a program to the local folder download_directory.
class ProgramWizardDownload final : public ProgramWizard {
    Q_OBJECT

public:
    // kind: "files" or "logs"
    ProgramWizardDownload(QWidget *parent, const ProgramWizardContext &context, const KnownProgram &program,
                          const QString &kind, const QString &download_directory,
                          const std::vector<Download> &downloads);

    int nextId() const override { return -1; }
};

} // namespace oxa
