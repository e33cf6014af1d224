#include "flashing/flash_tasks.h"

#include <future>

#include <QMessageBox>

#include "core/job.h"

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
        auto *box = new QMessageBox(QMessageBox::Question, title, question, QMessageBox::Yes | QMessageBox::No, dialog);
        box->setTextFormat(Qt::PlainText);
        box->setDefaultButton(QMessageBox::Yes);
        box->setAttribute(Qt::WA_DeleteOnClose);
        QObject::connect(box, &QDialog::finished,
                         [answer](int button) { answer->set_value(button == QMessageBox::Yes); });
        box->open();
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

static void open_message(QWidget *window, QMessageBox::Icon icon, const TaskReport &report, Qt::TextFormat format) {
    auto *box = new QMessageBox(icon, report.title, report.text, QMessageBox::Ok, window);
    box->setTextFormat(format);
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->open();
}

void FlashTasks::show_message(const TaskReport &report) {
    open_message(window_, QMessageBox::Information, report, Qt::PlainText);
}

void FlashTasks::show_failure(const TaskFailure &failure) {
    open_message(window_, QMessageBox::Critical, {failure.title, failure.text}, failure.format);
}
