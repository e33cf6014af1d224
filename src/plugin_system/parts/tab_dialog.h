#pragma once

#include <QDialog>
#include <QPushButton>

#include "plugin_system/plugin_base.h"

// A window beside the main window that belongs to a tab, such as a calibration. It closes with its tab, and may stay
// open while the tab rests.
class TabDialog : public QDialog {
    Q_OBJECT

public:
    TabDialog(PluginBase &tab, const QString &title);

    // As those of the tab, but no result comes after the dialog's end.
    template <class F, class R = Ignore, class E = Ignore>
    void queue(F call, R on_result = {}, OnFailure policy = OnFailure::count, E on_error = {}) {
        tab.queue_for(this, std::move(call), std::move(on_result), policy, std::move(on_error));
    }
    template <class F, class R, class E = Ignore> void read(F call, R on_result, E on_error = {}) {
        tab.read_for(this, std::move(call), std::move(on_result), OnFailure::count, std::move(on_error));
    }
    // While the dialog is open and the device connected, whether the tab runs or not.
    template <class G, class R> CallbackEmulator *poll(G getter, R on_result, int period_ms);

    PluginBase &tab;

signals:
    void opened();
    void closed();

protected:
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
};

// A button that is disabled while its dialog is open. The dialog is made when it is first opened, and then kept; one
// with Qt::WA_DeleteOnClose is made anew each time.
QPushButton *make_dialog_button(const QString &text, std::function<TabDialog *()> make);

template <class G, class R> CallbackEmulator *TabDialog::poll(G getter, R on_result, int period_ms) {
    auto *emulator = new CallbackEmulator(this, std::move(getter), std::move(on_result),
                                          [this](const Failure &failure) { tab.handle_failure(failure); });
    const auto start = [this, emulator, period_ms] {
        emulator->set_period(isVisible() && !tab.is_paused() ? period_ms : 0);
    };
    const auto stop = [emulator] { emulator->set_period(0); };
    connect(this, &TabDialog::opened, emulator, start);
    connect(this, &TabDialog::closed, emulator, stop);
    connect(&tab, &PluginBase::resumed, emulator, start);
    connect(&tab, &PluginBase::paused, emulator, stop);
    start();
    return emulator;
}
