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

// One direction of a transfer, file by file, on a job's thread.
class FileCopier {
public:
    virtual ~FileCopier() = default;

    virtual FileFacts begin(const Transfer &file) = 0; // opens its source, and makes the folder of its target
    // Returns false if there is a file of the target's name, and replace isn't set.
    virtual bool copy(const Transfer &file, bool replace, const Progress &progress) = 0;
    virtual FileFacts existing(const Transfer &file) const = 0;
    virtual QString full_target(const Transfer &file) const { return file.target; } // as the log calls it
};

struct TransferDirection {
    const char *verb;     // "Upload"
    const char *place;    // where a file of the same name may be: "in the download directory"
    const char *no_facts; // if that can't be examined
    bool comes_here;      // so this platform decides what files may be called
};

class ProgramPageTransfer;

// What the job of a transfer tells the page, and asks it. If the user cancels, that ends the job.
class TransferTask {
public:
    using Style = LogStyle;
    using enum LogStyle;

    void log(const QString &text, Style style = plain) const;
    void next_step(const QString &text, bool is_logged = true, int increase = 1) const;
    // Asks the user what to do with files that there are.
    void copy(const std::vector<Transfer> &files, FileCopier &copier) const;
    // The last step. From here on, nothing cancels the transfer any more.
    void finish(const QString &text) const;

private:
    friend class ProgramPageTransfer;
    TransferTask(ProgramPageTransfer *page, const TransferDirection &direction);

    const TransferDirection direction_;
    ProgramPageTransfer *const page_; // only for what runs in its thread
    const QPointer<QObject> while_open_;
    const std::function<void(const std::function<void()> &)> in_page_;
};

// Copies files between here and a program on the board, and shows how that goes.
class ProgramPageTransfer : public ProgramPage {
    Q_OBJECT

public:
    ~ProgramPageTransfer() override;

    void initializePage() override;
    bool isComplete() const override { return successful_; }

protected:
    ProgramPageTransfer(const TransferDirection &direction, const QString &title_prefix);

    virtual void start() = 0; // calls run()
    // Runs work in a job that has so many steps. What it throws ends the transfer.
    void run(int steps, std::function<void(const TransferTask &)> work);
    void log(const QString &text, TransferTask::Style style = TransferTask::plain);

private:
    friend class TransferTask;

    struct Decision {
        enum Kind { none, replace, rename, skip } kind;
        QString new_name = {};
        bool is_remembered = false;
    };
    using Decided = std::shared_ptr<std::promise<Decision>>;

    void add_conflict_rows();
    void show_conflict(const Transfer &file, const QString &existing, const QString &added, bool rename,
                       const Decided &decided);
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
    Decided decided_; // while the user is asked

    std::stop_source job_;
    bool successful_ = false;
};

#ifdef Q_OS_WIN
constexpr bool ON_WINDOWS = true;
#else
constexpr bool ON_WINDOWS = false;
#endif
// Whether a file can be called so: one in a folder, not the folder itself or another.
bool is_file_name(const QString &name, bool on_windows);

} // namespace oxa
