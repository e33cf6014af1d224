#include "flashing/flash_tasks.h"

#include <QScopeGuard>

#include "core/job.h"
#include "plugin_system/messages.h"

TaskFailure::TaskFailure(const QString &title, const QString &text, Qt::TextFormat format)
    : std::runtime_error(text.toStdString()), title(title), text(text), format(format) {}

void FlashTask::reset(const QString &title, int length) {
    deliver(while_open_, [dialog = dialog_, title, length] { dialog->reset(title, length); });
}

void FlashTask::update(int value) {
    deliver(while_open_, [dialog = dialog_, value] { dialog->update(value); });
}

void FlashTask::begin_writing() {
    {
        const std::lock_guard lock(mutex_);
        check_job();
        writing_ = true;
    }
    deliver(while_open_, [dialog = dialog_] { dialog->remove_button(); });
}

bool FlashTask::cancel() {
    const std::lock_guard lock(mutex_);
    return !writing_ && job_.request_stop();
}

bool FlashTask::ask(const QString &title, const QString &question) {
    return show_box(title, question, QMessageBox::Question, QMessageBox::Yes | QMessageBox::No);
}

void FlashTask::tell(const QString &title, const QString &text) {
    show_box(title, text, QMessageBox::Information, QMessageBox::Ok);
}

bool FlashTask::show_box(const QString &title, const QString &text, QMessageBox::Icon icon,
                         QMessageBox::StandardButtons buttons) {
    return ask_user<bool>(while_open_, [=, dialog = dialog_](const auto &answer) {
        QMessageBox *box = ::ask(
            dialog, title, text, [answer] { answer->set_value(true); }, buttons,
            [answer] { answer->set_value(false); });
        box->setIcon(icon);
        box->setDefaultButton(buttons & QMessageBox::Yes ? QMessageBox::Yes : QMessageBox::Ok);
    });
}

void FlashTasks::run(std::function<TaskReport(FlashTask &)> work, std::function<void(bool done)> on_end) {
    auto *dialog = new ProgressDialog(window_);
    const auto task = std::make_shared<FlashTask>(dialog);
    task_ = task;
    const auto end = [this, on_end = std::move(on_end)](bool done) {
        emit running(false);
        if (on_end)
            on_end(done);
    };

    emit running(true);
    task->job_ = run_job(
        this,
        [work = std::move(work), task] {
            const auto end = qScopeGuard([&] { task->ended_.count_down(); });
            return work(*task);
        },
        [this, dialog, end](const TaskReport &report) {
            if (report.title.isEmpty() && !report.text.isEmpty())
                dialog->show_done(report.text);
            else
                dialog->accept();
            end(true);
            if (!report.title.isEmpty())
                show_message(report);
        },
        [this, dialog, end](const Failure &failure) {
            dialog->accept();
            end(false);
            try {
                std::rethrow_exception(failure.exception);
            } catch (const TaskFailure &known) {
                show_failure(known);
            } catch (...) {
                ExceptionReporter::report(failure);
            }
        });
    connect(dialog, &ProgressDialog::cancelled, this, [dialog, end, task] {
        if (!task->cancel())
            return;
        dialog->accept();
        end(false);
    });
}

void FlashTasks::finish() {
    if (const auto task = task_.lock()) {
        task->job_.request_stop();
        task->ended_.wait();
    }
}

void FlashTasks::show_message(const TaskReport &report) {
    show_information(report.title, report.text, window_);
}

void FlashTasks::show_failure(const TaskFailure &failure) {
    show_error(failure.title, failure.text, window_, failure.format);
}
