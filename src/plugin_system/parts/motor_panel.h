#pragma once

#include <QBoxLayout>
#include <QFormLayout>

#include "plugin_system/parts/control_rows.h"
#include "plugin_system/parts/motor_supply.h"
#include "widgets/fixed_size_label.h"
#include "widgets/speedo_meter.h"

// The tab of a driver for motors: on the left what drives them, on the right what they do, which dials show. Everything
// that the tab polls has threads of its own, so that no command waits behind a read of a slow device.
class MotorPanel : public QWidget {
public:
    MotorPanel(PluginBase &tab, QWidget *dials);

    PluginBase &tab;
    QVBoxLayout *const above_sliders, *const below_sliders;
    QFormLayout *const above_dial, *const below_dial;

    SliderSpinColumn *add_slider(const QString &title, const SliderSpinOptions &options);

    // For controls that have their place. A failure is ignored: the control keeps what the user has set.
    template <class Record>
    SettingsGroup<Record> *add_settings(Access<Record> access, WriteBack write_back = WriteBack::never) {
        return new SettingsGroup<Record>(tab, std::move(access), {},
                                         {.write_back = write_back, .on_failure = OnFailure::ignore});
    }

    // A button that tells the device to do something. on_done runs if that didn't fail.
    template <class F, class R = Ignore> QPushButton *make_command(const QString &text, F command, R on_done = {}) {
        auto *button = named(new QPushButton(text), text);
        connect(button, &QPushButton::clicked, &tab,
                [this, command = std::move(command), on_done = std::move(on_done)] {
                    tab.queue(command, on_done, OnFailure::ignore);
                });
        return button;
    }

    // Shows a value above the dial, or in a label that has its place. make_text gets what the getter returns.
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

// For one motor, of which the velocity matters most.
class SpeedPanel : public MotorPanel {
public:
    SpeedPanel(PluginBase &tab, SpeedoMeter *dial) : MotorPanel(tab, dial), dial(dial) {}

    SpeedoMeter *const dial;

    // More about the motor, below all values. A smaller dial then stands beside them.
    void add_pages(QWidget *pages);
};
