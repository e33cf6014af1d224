#pragma once

#include <QDialog>
#include <QPushButton>

#include "plugin_system/plugin_base.h"

// A modeless dialog of a tab, e.g. for calibration. Closes with the tab, but may stay open while the tab is stopped.
class TabDialog : public QDialog {
    Q_OBJECT

public:
    TabDialog(PluginBase &tab, const QString &title);

    // Like those of the tab, but results are dropped once the dialog is destroyed.
    template <class F, class R = Ignore, class E = Ignore>
    void queue(F call, R on_result = {}, OnFailure policy = OnFailure::count, E on_error = {}) {
        tab.queue_for(this, std::move(call), std::move(on_result), policy, std::move(on_error));
    }
    template <class F, class R, class E = Ignore> void read(F call, R on_result, E on_error = {}) {
        tab.read_for(this, std::move(call), std::move(on_result), OnFailure::count, std::move(on_error));
    }
    // Polls while the dialog is open and the device connected, even if the tab is stopped.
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

// Makes a button that opens a dialog, and is disabled while it is open. The dialog is created at the first click and
// then reused, unless it has Qt::WA_DeleteOnClose.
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
