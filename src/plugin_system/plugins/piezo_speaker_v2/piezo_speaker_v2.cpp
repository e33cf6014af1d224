#include "bindings/quorblet_piezo_speaker_v2.h"
#include "plugin_system/parts/control_rows.h"
#include "widgets/utilities.h"

namespace piezo_speaker_v2 {

using Dev = QuorbletPiezoSpeakerV2;

// Applies changes of the control to a sound that is playing.
template <class F> static void update_sound(PluginBase &tab, SliderSpin *control, F update) {
    auto *timer = new QTimer(control);
    timer->setInterval(100);
    QObject::connect(&tab, &PluginBase::started, timer, qOverload<>(&QTimer::start));
    QObject::connect(&tab, &PluginBase::stopped, timer, &QTimer::stop);
    QObject::connect(timer, &QTimer::timeout, control, [=, &tab, last = control->value()]() mutable {
        const int value = control->value();
        if (std::exchange(last, value) != value)
            tab.queue([=] { update(value); }, Ignore{}, OnFailure::report);
    });
}

static void keep_in_order(SliderSpin *start, SliderSpin *end) {
    for (SliderSpin *frequency : {start, end})
        frequency->spin()->setKeyboardTracking(false); // a half-typed number must not move the other one
    QObject::connect(start, &SliderSpin::value_changed, end, [end](int value) {
        if (value >= end->value())
            fill(end, value + 1);
    });
    QObject::connect(end, &SliderSpin::value_changed, start, [start](int value) {
        if (value <= start->value())
            fill(start, value - 1);
    });
}

static void build(ControlRows &rows, const Dev &device) {
    PluginBase &tab = rows.tab;
    auto *controls = new QWidget;
    QFormLayout *form = form_layout(controls);
    const auto add_number = [form](const QString &label, int minimum, int maximum, int initial) {
        return add_row(form, label,
                       new SliderSpinRow({.minimum = minimum,
                                          .maximum = maximum,
                                          .initial = initial,
                                          .follow = SliderSpinSyncer::Follow::value_changed}));
    };
    const auto add_button = [form, &tab](const QString &text, auto prepare) {
        form->addRow(button(text, [=, &tab] { tab.queue(prepare(), Ignore{}, OnFailure::report); }));
    };

    SliderSpin *frequency = add_number("Frequency [Hz]:", 50, 15'000, 1000);
    SliderSpin *volume = add_number("Volume (0 - 10):", 0, 10, 0);
    update_sound(tab, frequency, [device](int value) { device.update_frequency(value); });
    update_sound(tab, volume, [device](int value) { device.update_volume(value); });

    form->addRow(make_line());
    SliderSpin *beep_duration = add_number("Beep Duration [ms]:", 1, 10'000, 1000);
    add_button("Play Beep", [=] {
        return std::bind_front(&Dev::set_beep, device, frequency->value(), volume->value(), beep_duration->value());
    });

    form->addRow(make_line());
    SliderSpin *alarm_duration = add_number("Alarm Duration [ms]:", 1, 10'000, 5000);
    SliderSpin *start = add_number("Alarm Start Frequency [Hz]:", 50, 14'999, 800);
    SliderSpin *end = add_number("Alarm End Frequency [Hz]:", 51, 15'000, 2000);
    keep_in_order(start, end);
    SliderSpin *step_size = add_number("Alarm Step Size [Hz]:", 1, 100, 10);
    SliderSpin *step_delay = add_number("Alarm Step Delay [ms]:", 1, 100, 1);
    add_button("Play Alarm", [=] {
        return std::bind_front(&Dev::set_alarm, device, start->value(), end->value(), step_size->value(),
                               step_delay->value(), volume->value(), alarm_duration->value());
    });
    rows.add_row(controls);
}

static const RegisterTab<ControlTab<Dev, build>> registered{"piezo_speaker_v2"};

} // namespace piezo_speaker_v2
