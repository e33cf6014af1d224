#pragma once

#include <QVBoxLayout>

#include "plugin_system/parts/tab_dialog.h"

// Guides the user through the calibration of a module, which stores it permanently. Therefore, all inputs are disabled
// while a step runs, and until the calibration has been read. If the module doesn't confirm a step, the user is told
// and can repeat it.
//
//     auto *dialog = new CalibrationDialog(tab, "Barometer 2.0 Calibration", Dev::FUNCTION_SET_CALIBRATION);
//     dialog->add_text("<b>Step 1:</b> Remove the old calibration.");
//     dialog->add_step("Remove Old Calibration", [=] { dialog->write([device] { device.set_calibration(0, 0); }); });
//     dialog->add_close_button();
class CalibrationDialog : public TabDialog {
public:
    CalibrationDialog(PluginBase &tab, const QString &title, int calibrating_function_id);

    // Add contents, from top to bottom.
    void add(QWidget *widget) { rows_->addWidget(widget); }
    QLabel *add_text(const QString &rich_text);
    QLabel *add_value(const QString &label); // for a measured value
    void add_input(const QString &label, QWidget *control);
    QPushButton *add_step(const QString &text, std::function<void()> on_click = Ignore{});
    void add_close_button();
    // Also disables a control inside an added widget during calls.
    void lock_during_calls(QWidget *writer) { writers_.push_back(writer); }

    // Queues a call that writes the calibration. It may measure first, and return the reason if it then writes nothing.
    template <class F, class R = Ignore> void write(F call, R on_written = {});
    // Reads the calibration when the dialog opens and after each write().
    template <class G, class R> void read_back(G getter, R on_result);

protected:
    void tell(const QString &problem);
    void resizeEvent(QResizeEvent *event) override;

private:
    void add_row(const QString &label, QWidget *widget);
    void begin_call();
    void end_call();
    void end_writing();
    void ask_again();

    QVBoxLayout *const rows_;
    std::vector<QWidget *> writers_; // disabled during calls
    QPointer<QWidget> focused_;      // had the focus before the call
    int calls_ = 0;
    std::function<void()> read_;
};

template <class F, class R> void CalibrationDialog::write(F call, R on_written) {
    begin_call();
    queue(
        std::move(call),
        [this, on_written = std::move(on_written)](const QString &refusal = {}) {
            if (!refusal.isEmpty()) {
                tell(refusal);
                return end_call();
            }
            on_written();
            end_writing();
        },
        OnFailure::count,
        [this](const Failure &failure) {
            tell("The module did not confirm this step: " + failure.text());
            end_writing();
        });
}

template <class G, class R> void CalibrationDialog::read_back(G getter, R on_result) {
    read_ = [this, getter = std::move(getter), on_result = std::move(on_result)] {
        read(
            getter,
            [this, on_result](const auto &calibration) {
                on_result(calibration);
                end_call();
            },
            [this] { ask_again(); });
    };
    connect(this, &TabDialog::opened, this, [this] {
        begin_call();
        read_();
    });
}
