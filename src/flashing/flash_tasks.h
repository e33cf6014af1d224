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

// What a task tells the user at its end, in a message box. Without a title it is the last line of the progress dialog,
// without a text there is none.
struct TaskReport {
    QString title, text;
};

// Ends a task with a message box. Any other exception is a fault of ours and goes to the crash reporter.
class TaskFailure : public std::runtime_error {
public:
    TaskFailure(const QString &title, const QString &text, Qt::TextFormat format = Qt::PlainText);
    const QString title, text;
    const Qt::TextFormat format;
};

// What a task has of its window. All of it is for the task's thread.
class FlashTask final : public FlashProgress {
public:
    explicit FlashTask(ProgressDialog *dialog) : dialog_(dialog), while_open_(dialog) {}

    void reset(const QString &title, int length) override;
    void update(int value) override;

    // From here on a device is being changed, and nobody can cancel any more. Ends the task if somebody just has.
    void begin_writing();

    // Both wait for the user.
    bool ask(const QString &title, const QString &question); // "Yes" is the default
    void tell(const QString &title, const QString &text);

private:
    friend class FlashTasks;
    bool cancel(); // false if it is too late, or was done before
    bool show_box(const QString &title, const QString &text, QMessageBox::Icon icon,
                  QMessageBox::StandardButtons buttons);

    ProgressDialog *const dialog_; // only for the GUI thread
    const QPointer<QObject> while_open_;
    std::stop_source job_{std::nostopstate}; // likewise
    std::mutex mutex_;
    bool writing_ = false;
    std::latch ended_{1};
};

// Runs the long tasks of the updates window beside it, each under a progress dialog:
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

    // on_end runs however the task has ended, before the user is told. It learns whether the work is done: it isn't
    // after a failure, or if the user has cancelled it.
    void run(std::function<TaskReport(FlashTask &)> work, std::function<void(bool done)> on_end = {});
    // Stops the task, unless it is writing into a device: then it waits until that is whole.
    void finish();
    void show_message(const TaskReport &report);
    void show_failure(const TaskFailure &failure);

signals:
    void running(bool running);

private:
    QWidget *const window_;
    std::weak_ptr<FlashTask> task_; // the last one: its dialog keeps the user from starting a second
};
