#pragma once

#include <QProgressDialog>

#include "core/job.h"

namespace oxa {

// Runs function in a job, while a dialog keeps the user from the window and can cancel it. Exactly one of the callbacks
// runs, after the dialog; none if the window is gone by then.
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
    const std::stop_source job = run_job(dialog, std::move(function), close(on_result), close(on_error));
    QObject::connect(dialog, &QProgressDialog::canceled, dialog, [job, end = close(on_cancel)]() mutable {
        job.request_stop();
        end();
    });
    QObject::connect(dialog, &QObject::destroyed, [job]() mutable { job.request_stop(); });
    dialog->show();
}

} // namespace oxa
