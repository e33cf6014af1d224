#pragma once

#include <functional>
#include <latch>
#include <mutex>
#include <stdexcept>
#include <stop_token>

#include <QMessageBox>
#include <QPointer>

#include "flashing/flash_progress.h"
#include "flashing/progress_dialog.h"

// Message at the end of a task, shown in a message box. Without a title, it is shown in the progress dialog; without a
// text, not at all.
struct TaskReport {
    QString title, text;
};

// Ends a task with a message box. All other exceptions are bugs, and go to the crash reporter.
class TaskFailure : public std::runtime_error {
public:
    TaskFailure(const QString &title, const QString &text, Qt::TextFormat format = Qt::PlainText);
    const QString title, text;
    const Qt::TextFormat format;
};

// Lets a task interact with its window. The public functions are for the task's thread.
class FlashTask final : public FlashProgress {
public:
    explicit FlashTask(ProgressDialog *dialog) : dialog_(dialog), while_open_(dialog) {}

    void reset(const QString &title, int length) override;
    void update(int value) override;

    // Disables cancelling, since a device is about to be changed. Ends the task if the user has just cancelled it.
    void begin_writing();

    // Both block until the user has answered.
    bool ask(const QString &title, const QString &question); // "Yes" is the default
    void tell(const QString &title, const QString &text);

private:
    friend class FlashTasks;
    bool cancel(); // returns false if it is too late, or already cancelled
    bool show_box(const QString &title, const QString &text, QMessageBox::Icon icon,
                  QMessageBox::StandardButtons buttons);

    ProgressDialog *const dialog_; // only for the GUI thread
    const QPointer<QObject> while_open_;
    std::stop_source job_{std::nostopstate}; // only for the GUI thread
    std::mutex mutex_;
    bool writing_ = false;
    std::latch ended_{1};
};

// Runs the long tasks of the updates window in the background, each with a progress dialog:
//
//     tasks.run([=](FlashTask &task) {
//         const QByteArray firmware = download_firmware(task, path, name);
//         task.begin_writing();
//         write_module(module, firmware, task);
//         return TaskReport{"Quorblet", "Successfully flashed plugin."};
//     });
class FlashTasks final : public QObject {
    Q_OBJECT

public:
    explicit FlashTasks(QWidget *window) : QObject(window), window_(window) {}

    // on_end runs when the task has succeeded, failed, or been cancelled by the user, before the final message. done is
    // true only after a success.
    void run(std::function<TaskReport(FlashTask &)> work, std::function<void(bool done)> on_end = {});
    // Cancels the task and blocks until it has ended. If it is already writing to a device, it finishes that first.
    void finish();
    void show_message(const TaskReport &report);
    void show_failure(const TaskFailure &failure);

signals:
    void running(bool running);

private:
    QWidget *const window_;
    std::weak_ptr<FlashTask> task_; // the latest one; its modal dialog prevents a second one
};
