#pragma once

#include <QProgressDialog>

#include "core/job.h"
#include "oxa/board/file.h"

namespace oxa {

// Lets a job show its progress in its dialog.
class BusyDialog {
public:
    explicit BusyDialog(QProgressDialog *dialog);

    void show(const QString &text) const; // describes the current step
    // Like show(text), for a transfer of size bytes. Returns the function that shows its progress.
    Progress show(const QString &text, qint64 size) const;
    void end_cancelling() const;
    void hide_soon() const; // after 1.5 s, even if the job is still running

private:
    std::function<void(std::function<void()>)> in_gui_;
    QProgressDialog *const dialog_; // GUI thread only
    QProgressBar *const bar_;
};

// Runs function in a job, behind a modal progress dialog with a Cancel button. Then closes the dialog and calls exactly
// one of the callbacks, or none if window has been destroyed. function may take the BusyDialog as its argument.
template <class F, class R, class E, class C>
void run_behind_dialog(QWidget *window, const QString &title, const QString &text, F function, R on_result, E on_error,
                       C on_cancel) {
    auto *dialog = new QProgressDialog(text, "Cancel", 0, 0, window);
    dialog->setWindowTitle(title);
    dialog->setWindowModality(Qt::WindowModal);
    const auto close = [dialog](auto then) {
        return [dialog, then](const auto &...result) mutable {
            dialog->hide();
            dialog->deleteLater();
            call_with(then, result...);
        };
    };
    const auto work = [function, busy = BusyDialog(dialog)] {
        if constexpr (std::is_invocable_v<F, const BusyDialog &>)
            return function(busy);
        else
            return function();
    };
    const std::stop_source job = run_job(dialog, work, close(on_result), close(on_error));
    QObject::connect(dialog, &QProgressDialog::canceled, dialog, [job, end = close(on_cancel)]() mutable {
        job.request_stop();
        end();
    });
    QObject::connect(dialog, &QObject::destroyed, [job]() mutable { job.request_stop(); });
    dialog->show();
}

} // namespace oxa
