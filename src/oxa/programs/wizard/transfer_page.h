#pragma once

#include <QCheckBox>
#include <QLineEdit>
#include <QProgressBar>
#include <QPushButton>

#include "core/job.h"
#include "oxa/programs/output_log.h"
#include "oxa/programs/page_form.h"
#include "oxa/programs/transfer.h"
#include "oxa/programs/wizard/program_wizard.h"

namespace oxa {

struct FileFacts {
    qint64 size;
    qint64 modification_time; // in seconds since 1970
};

// Copies files one at a time, either to the board or from it. Called on the job's thread.
class FileCopier {
public:
    virtual ~FileCopier() = default;

    virtual FileFacts begin(const Transfer &file) = 0; // opens the source and creates the target's folder
    // Returns false if the target exists and replace isn't set.
    virtual bool copy(const Transfer &file, bool replace, const Progress &progress) = 0;
    virtual FileFacts existing(const Transfer &file) const = 0;
    virtual QString full_target(const Transfer &file) const { return file.target; } // as shown in the log
};

struct TransferDirection {
    const char *verb;     // e.g. "Upload"
    const char *place;    // location of an existing file, e.g. "in the download directory"
    const char *no_facts; // message if that file can't be examined
    bool is_download;     // this platform's rules for file names apply
};

class ProgramPageTransfer;

// Lets a transfer's job update its page and ask the user. The job is stopped if the user cancels.
class TransferTask {
public:
    using Style = LogStyle;
    using enum LogStyle;

    void log(const QString &text, Style style = plain) const;
    void next_step(const QString &text, bool is_logged = true, int increase = 1) const;
    // Asks the user what to do with existing files.
    void copy(const std::vector<Transfer> &files, FileCopier &copier) const;
    // Last step. Once it returns, the transfer can't be cancelled any more.
    void finish(const QString &text) const;

private:
    friend class ProgramPageTransfer;
    TransferTask(ProgramPageTransfer *page, const TransferDirection &direction);

    const TransferDirection direction_;
    ProgramPageTransfer *const page_; // GUI thread only
    const QPointer<QObject> while_open_;
    const std::function<void(const std::function<void()> &)> in_page_;
};

// Base class for pages that copy files between this computer and a program on the board, and show the progress.
class ProgramPageTransfer : public ProgramPage {
    Q_OBJECT

public:
    ~ProgramPageTransfer() override;

    void initializePage() override;
    bool isComplete() const override { return successful_; }

protected:
    ProgramPageTransfer(const TransferDirection &direction, const QString &title_prefix);

    virtual void start() = 0; // calls run()
    // Runs work in a job with this number of steps. An exception ends the transfer and is logged.
    void run(int steps, std::function<void(const TransferTask &)> work);
    void log(const QString &text, TransferTask::Style style = TransferTask::plain);

private:
    friend class TransferTask;

    struct Decision {
        enum Kind { none, replace, rename, skip } kind;
        QString new_name = {};
        bool is_remembered = false;
    };
    using PendingDecision = std::shared_ptr<std::promise<Decision>>;

    void add_conflict_rows();
    void show_conflict(const Transfer &file, const QString &existing, const QString &added, bool rename,
                       const PendingDecision &pending);
    void decide(Decision::Kind kind);
    void check_new_name();
    void update_conflict();
    void next_step(const QString &text, bool is_logged, int increase);
    void show_progress(qint64 done, qint64 size);
    void finish(const QString &text);
    void cancel();

    const TransferDirection direction_;
    PageForm form_;
    QProgressBar *const total_;
    QLabel *step_;
    QProgressBar *const file_;
    QPlainTextEdit *const log_;
    QPushButton *const start_;

    Widgets conflict_widgets_, rename_widgets_;
    QLabel *help_, *existing_, *added_;
    QCheckBox *rename_new_file_, *remember_;
    QLineEdit *new_name_;
    QPushButton *replace_, *rename_;
    QString existing_name_;
    PendingDecision pending_; // set while the user is asked

    std::stop_source job_;
    bool successful_ = false;
};

#ifdef Q_OS_WIN
constexpr bool ON_WINDOWS = true;
#else
constexpr bool ON_WINDOWS = false;
#endif
// Returns whether a file can have this name. Paths are invalid, and so are "." and "..".
bool is_file_name(const QString &name, bool on_windows);

} // namespace oxa
