#include "oxa/programs/busy_dialog.h"

#include <QProgressBar>
#include <QTimer>

#include "oxa/programs/program_texts.h"

namespace oxa {

BusyDialog::BusyDialog(QProgressDialog *dialog)
    : in_gui_(in_gui_thread(dialog, [](const std::function<void()> &f) { f(); })),
      dialog_(dialog),
      bar_(new QProgressBar) {
    bar_->setAlignment(Qt::AlignCenter);
    bar_->setRange(0, 0);
    dialog->setBar(bar_);
    dialog->setMinimumWidth(400);
}

void BusyDialog::show(const QString &text) const {
    in_gui_([=, dialog = dialog_, bar = bar_] {
        dialog->setLabelText(text);
        bar->setRange(0, 0);
    });
}

Progress BusyDialog::show(const QString &text, qint64 size) const {
    constexpr int LENGTH = 1000;
    const Progress tell = [=, in_gui = in_gui_, bar = bar_](qint64 done) {
        in_gui([=] {
            bar->setFormat(get_file_display_size(done) + " of " + get_file_display_size(size));
            bar->setValue(size > 0 ? int(done * LENGTH / size) : LENGTH);
        });
    };
    in_gui_([=, dialog = dialog_, bar = bar_] {
        dialog->setLabelText(text);
        bar->setRange(0, LENGTH);
    });
    tell(0);
    return tell;
}

void BusyDialog::end_cancelling() const {
    in_gui_([dialog = dialog_] { dialog->setEnabled(false); });
}

void BusyDialog::hide_soon() const {
    in_gui_([dialog = dialog_] { QTimer::singleShot(1500, dialog, &QDialog::hide); });
}

} // namespace oxa
