#pragma once

#include <QBoxLayout>
#include <QFormLayout>

#include "plugin_system/parts/control_rows.h"
#include "plugin_system/parts/motor_supply.h"
#include "widgets/fixed_size_label.h"
#include "widgets/speedo_meter.h"

// The tab of a motor driver: controls on the left, values and dials on the right. Polling uses threads of its own, so
// that no command waits for a read from a slow device.
class MotorPanel : public QWidget {
public:
    MotorPanel(PluginBase &tab, QWidget *dials);

    PluginBase &tab;
    QVBoxLayout *const above_sliders, *const below_sliders;
    QFormLayout *const above_dial, *const below_dial;

    SliderSpinColumn *add_slider(const QString &title, const SliderSpinOptions &options);

    // For controls that are already in a layout. Failures are ignored: the control keeps the user's value.
    template <class Record>
    SettingsGroup<Record> *add_settings(Access<Record> access, WriteBack write_back = WriteBack::never) {
        return new SettingsGroup<Record>(tab, std::move(access), {},
                                         {.write_back = write_back, .on_failure = OnFailure::ignore});
    }

    // Makes a button that sends a command. on_done runs if the command succeeds.
    template <class F, class R = Ignore> QPushButton *make_command(const QString &text, F command, R on_done = {}) {
        auto *button = named(new QPushButton(text));
        connect(button, &QPushButton::clicked, &tab,
                [this, button, command = std::move(command), on_done = std::move(on_done)] {
                    // Ends editing, also if a shortcut or a screen reader has pressed the button. Otherwise, a velocity
                    // that is being typed would be sent later, and start the motor again after a brake.
                    button->setFocus();
                    tab.queue(command, on_done, OnFailure::ignore);
                });
        return button;
    }

    // Shows a value above the dial, or with poll_text() in an existing label. make_text gets the getter's result.
    template <class G, class F>
    QLabel *add_value(const QString &title, const QString &initial_text, G getter, F make_text, int period_ms = 1000) {
        QLabel *label = add_row(above_dial, title, new FixedSizeLabel(initial_text));
        poll_text(label, getter, make_text, period_ms);
        return label;
    }
    template <class G, class F> void poll_text(QLabel *label, G getter, F make_text, int period_ms = 1000) {
        tab.poll(
            std::move(getter), [label, make_text](const auto &value) { label->setText(make_text(value)); }, period_ms);
    }

protected:
    QHBoxLayout *const columns_, *const sliders_;
    QBoxLayout *const values_and_dial_;
    QVBoxLayout *const right_;
};

// For a single motor, with its velocity on the dial.
class SpeedPanel : public MotorPanel {
public:
    SpeedPanel(PluginBase &tab, SpeedoMeter *dial) : MotorPanel(tab, dial), dial(dial) {}

    SpeedoMeter *const dial;

    // Adds pages with more about the motor below all values. The dial shrinks and moves beside the values.
    void add_pages(QWidget *pages);
};
