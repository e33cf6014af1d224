#include "oxa/programs/wizard/wizards.h"

#include "oxa/programs/wizard/arguments_page.h"
#include "oxa/programs/wizard/download_page.h"
#include "oxa/programs/wizard/files_page.h"
#include "oxa/programs/wizard/general_page.h"
#include "oxa/programs/wizard/language_page.h"
#include "oxa/programs/wizard/schedule_page.h"
#include "oxa/programs/wizard/stdio_page.h"
#include "oxa/programs/wizard/summary_page.h"
#include "oxa/programs/wizard/upload_page.h"

namespace oxa {

ProgramWizardNew::ProgramWizardNew(QWidget *parent, const ProgramWizardContext &context)
    : ProgramWizard(parent, context),
      files_(new ProgramPageFiles("Step 2 of 8: ")),
      upload_(new ProgramPageUpload("Step 8 of 8: ")) {
    setWindowTitle("New Program");
    setPage(PAGE_GENERAL, new ProgramPageGeneral("Step 1 of 8: "));
    setPage(PAGE_FILES, files_);
    for (const Language &language : all_languages())
        setPage(page_of(language), make_language_page(language, "Step 3 of 8: "));
    setPage(PAGE_ARGUMENTS, new ProgramPageArguments("Step 4 of 8: "));
    setPage(PAGE_STDIO, new ProgramPageStdio("Step 5 of 8: "));
    setPage(PAGE_SCHEDULE, new ProgramPageSchedule("Step 6 of 8: "));
    setPage(PAGE_SUMMARY, new ProgramPageSummary("Step 7 of 8: "));
    setPage(PAGE_UPLOAD, upload_);
}

int ProgramWizardNew::nextId() const {
    switch (currentId()) {
    case PAGE_GENERAL:
        return PAGE_FILES;
    case PAGE_FILES:
        return language() ? page_of(*language()) : PAGE_GENERAL;
    case PAGE_ARGUMENTS:
        return PAGE_STDIO;
    case PAGE_STDIO:
        return PAGE_SCHEDULE;
    case PAGE_SCHEDULE:
        return PAGE_SUMMARY;
    case PAGE_SUMMARY:
        return PAGE_UPLOAD;
    case PAGE_UPLOAD:
        return -1;
    }
    // Skips the pages that only concern processes.
    if (const auto *page = qobject_cast<ProgramPageLanguage *>(currentPage()))
        return page->command() ? PAGE_ARGUMENTS : PAGE_SUMMARY;
    return PAGE_GENERAL;
}

QStringList ProgramWizardNew::available_files() const {
    QStringList files;
    if (hasVisitedPage(PAGE_FILES)) {
        for (const Upload &upload : files_->get_uploads())
            files += upload.target;
    }
    files.removeDuplicates();
    return files;
}

QStringList ProgramWizardNew::available_directories() const {
    return hasVisitedPage(PAGE_FILES) ? files_->get_directories() : QStringList();
}

std::optional<KnownProgram> ProgramWizardNew::uploaded_program() const {
    return upload_->isComplete() ? upload_->uploaded_program() : std::nullopt;
}

ProgramWizardEdit::ProgramWizardEdit(QWidget *parent, const ProgramWizardContext &context, const KnownProgram &program,
                                     const QStringList &available_files, const QStringList &available_directories)
    : ProgramWizard(parent, context, program), files_(available_files), directories_(available_directories) {
    setWindowTitle("Edit Program");
}

ProgramWizardUpload::ProgramWizardUpload(QWidget *parent, const ProgramWizardContext &context,
                                         const KnownProgram &program, const QString &last_directory)
    : ProgramWizard(parent, context, program),
      files_(new ProgramPageFiles("Step 1 of 2: ", last_directory)),
      upload_(new ProgramPageUpload("Step 2 of 2: ")) {
    setWindowTitle("Upload Files");
    setPage(PAGE_FILES, files_);
    setPage(PAGE_UPLOAD, upload_);
}

int ProgramWizardUpload::nextId() const {
    return currentId() == PAGE_FILES ? int(PAGE_UPLOAD) : -1;
}

bool ProgramWizardUpload::upload_successful() const {
    return upload_->isComplete();
}

void ProgramWizardUpload::when_ended(std::function<void()> f) {
    upload_->when_ended(std::move(f));
}

QString ProgramWizardUpload::last_directory() const {
    return files_->last_directory();
}

ProgramWizardDownload::ProgramWizardDownload(QWidget *parent, const ProgramWizardContext &context,
                                             const KnownProgram &program, const QString &kind,
                                             const QString &download_directory, const std::vector<Download> &downloads)
    : ProgramWizard(parent, context, program) {
    setWindowTitle(kind == "logs" ? "Download Logs" : "Download Files");
    setPage(PAGE_DOWNLOAD, new ProgramPageDownload(kind, download_directory, downloads));
}

} // namespace oxa
