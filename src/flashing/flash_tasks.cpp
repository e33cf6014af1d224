#include "flashing/flash_tasks.h"

#include <future>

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
    Phase expected = cancellable;
    if (!phase_.compare_exchange_strong(expected, writing))
        return check_job();
    deliver(while_open_, [dialog = dialog_] { dialog->remove_button(); });
}

bool FlashTask::ask(const QString &title, const QString &question) {
    auto answer = std::make_shared<std::promise<bool>>();
    std::future<bool> answered = answer->get_future();
    deliver(while_open_, [dialog = dialog_, title, question, answer = std::exchange(answer, {})] {
        QMessageBox *box = ::ask(
            dialog, title, question, [answer] { answer->set_value(true); }, QMessageBox::Yes | QMessageBox::No,
            [answer] { answer->set_value(false); });
        box->setDefaultButton(QMessageBox::Yes);
    });
    while (answered.wait_for(std::chrono::milliseconds(50)) != std::future_status::ready)
        check_job();
    return answered.get();
}

void FlashTasks::run(std::function<TaskReport(FlashTask &)> work, std::function<void()> on_end) {
    auto *dialog = new ProgressDialog(window_);
    const auto task = std::make_shared<FlashTask>(dialog);
    const auto end = [this, on_end = std::move(on_end)] {
        emit running(false);
        if (on_end)
            on_end();
    };

    emit running(true);
    const std::stop_source job = run_job(
        this, [work = std::move(work), task] { return work(*task); },
        [this, dialog, end](const TaskReport &report) {
            if (report.title.isEmpty() && !report.text.isEmpty())
                dialog->show_done(report.text);
            else
                dialog->accept();
            end();
            if (!report.title.isEmpty())
                show_message(report);
        },
        [this, dialog, end](const Failure &failure) {
            dialog->accept();
            end();
            try {
                std::rethrow_exception(failure.exception);
            } catch (const TaskFailure &known) {
                show_failure(known);
            } catch (...) {
                ExceptionReporter::report(failure);
            }
        });
    connect(dialog, &ProgressDialog::cancelled, this, [dialog, end, task, job]() mutable {
        auto expected = FlashTask::cancellable;
        if (!task->phase_.compare_exchange_strong(expected, FlashTask::cancelled))
            return;
        job.request_stop();
        dialog->accept();
        end();
    });
}

void FlashTasks::show_message(const TaskReport &report) {
    show_information(report.title, report.text, Qt::PlainText, window_);
}

void FlashTasks::show_failure(const TaskFailure &failure) {
    show_error(failure.title, failure.text, failure.format, window_);
}
