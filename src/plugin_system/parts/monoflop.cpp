#include "plugin_system/parts/monoflop.h"

#include <algorithm>

#include <QComboBox>
#include <QDoubleSpinBox>

#include "core/numbers.h"
#include "widgets/controls.h"
#include "widgets/typing.h"
#include "widgets/value_control.h"

Monoflop::Monoflop(PluginBase &tab, MonoflopPort port, const std::vector<Channel> &channels,
                   std::function<void(int, int)> value_changed)
    : QObject(&tab),
      tab_(tab),
      port_(std::move(port)),
      tracks_(channels.begin(), channels.end()),
      value_changed_(std::move(value_changed)) {
    for (const Track &track : tracks_) {
        track.time->setRange(1, std::numeric_limits<uint32_t>::max());
        track.time->setDecimals(0);
        track.time->setSingleStep(1);
        track.time->setValue(track.time_ms);
        follow_typing(track.time);
    }
    timer_.setInterval(50);
    connect(&timer_, &QTimer::timeout, this, [this] { poll(); });

    port_.listen(tab, [self = QPointer<Monoflop>(this)](int channel, int value) {
        Track *track = self ? self->find(channel) : nullptr;
        if (!track)
            return;
        const bool was_running = track->running;
        self->end_tracking(*track);
        // The user may have started it again before this report was handled.
        if (was_running && self->tab_.is_started())
            self->read(*track);
        self->report(*track, value);
    });
    connect(&tab, &PluginBase::started, this, qOverload<>(&Monoflop::read));
    connect(&tab, &PluginBase::stopped, &timer_, &QTimer::stop);
}

Monoflop::Channel Monoflop::make_channel(int number, const QString &title, const QString &on, const QString &off) {
    auto *value = named(choice_of_values({{on, 1}, {off, 0}}), QString("Monoflop Value %1").arg(number));
    auto *time = named(new DecimalSpinBox({}, 1), QString("Monoflop Time %1").arg(number));
    value->setAccessibleName(("Monoflop Value " + title).trimmed());
    time->setAccessibleName(("Monoflop Time [ms] " + title).trimmed());
    return {number, value, time};
}

void Monoflop::read() {
    for (Track &track : tracks_) {
        read(track);
        set_running(track, track.running); // resumes polling, which repeats a failed read
    }
}

void Monoflop::trigger(int channel) {
    Track *track = find(channel);
    if (!track)
        return;
    if (!track->running)
        track->time_ms = checked<uint32_t>(round_half_even(track->time->value()));
    track->last_value.reset();
    tab_.queue([port = port_, channel, value = track->value->currentData().toInt(), time_ms = track->time_ms] {
        port.start(channel, value, time_ms);
    });
    set_running(*track, true);
    show_remaining(*track, track->time_ms);
    read(*track);
}

bool Monoflop::active(int channel) const {
    return std::any_of(tracks_.begin(), tracks_.end(),
                       [channel](const Track &track) { return track.number == channel && track.running; });
}

void Monoflop::abort_tracking(int channel) {
    if (Track *track = find(channel))
        end_tracking(*track);
}

Monoflop::Track *Monoflop::find(int channel) {
    auto track =
        std::find_if(tracks_.begin(), tracks_.end(), [channel](const Track &track) { return track.number == channel; });
    return track == tracks_.end() ? nullptr : &*track;
}

void Monoflop::read(Track &track) {
    track.reading = std::make_unique<QObject>();
    tab_.read_for(
        track.reading.get(), [port = port_, channel = track.number] { return port.read(channel); },
        [this, &track](const MonoflopPort::State &state) {
            track.reading.reset();
            show(track, state);
        },
        OnFailure::ignore,
        [this, &track](const Failure &failure) {
            track.reading.reset();
            if (port_.invalid_parameter_means_idle && failure.is(Error::INVALID_PARAMETER))
                end_tracking(track);
            else if (failure.is_error())
                tab_.increase_error_count();
        });
}

void Monoflop::show(Track &track, const MonoflopPort::State &state) {
    // A time that the user has entered is kept until it is used, or until the device reports a running monoflop.
    const bool entered = !track.running && (is_typed(track.time) || track.time->value() != track.time_ms);
    if (state.time_ms > 0 && (!entered || state.time_remaining_ms > 0))
        track.time_ms = state.time_ms;
    // Once it has ended, this is still the value that it had set, not that of the output.
    if (track.running && state.time_remaining_ms > 0 && track.last_value != state.value)
        report(track, state.value);
    track.last_value = state.value;
    if (state.time_remaining_ms == 0) {
        end_tracking(track);
        if (!entered)
            track.time->setValue(track.time_ms);
        return;
    }
    set_running(track, true);
    show_remaining(track, state.time_remaining_ms);
}

void Monoflop::set_running(Track &track, bool running) {
    track.running = running;
    track.value->setEnabled(!running);
    track.time->setEnabled(!running);
    if (running && tab_.is_started() && !timer_.isActive())
        timer_.start();
    if (!running && std::none_of(tracks_.begin(), tracks_.end(), [](const Track &track) { return track.running; }))
        timer_.stop();
}

void Monoflop::show_remaining(const Track &track, uint32_t time_ms) {
    track.time->setValue(time_ms);
    if (track.time_remaining)
        track.time_remaining->setText(QString::number(time_ms));
}

void Monoflop::end_tracking(Track &track) {
    if (track.running)
        track.time->setValue(track.time_ms);
    if (track.time_remaining)
        track.time_remaining->setText("0");
    set_running(track, false);
    if (track.reading) // the pending answer is stale, and would replace a time that the user enters now
        read(track);
}

void Monoflop::poll() {
    for (Track &track : tracks_) {
        if (track.running && !track.reading)
            read(track);
    }
}

void Monoflop::report(Track &track, int value) {
    if (value_changed_)
        value_changed_(track.number, value);
}
