#include "bindings/quorblet_piezo_speaker.h"
#include "plugin_system/parts/centered_row.h"
#include "plugin_system/plugins/piezo_buzzer/sound_panel.h"

#include <climits>

namespace piezo_speaker {

using Dev = QuorbletPiezoSpeaker;
using piezo::SoundPanel;

constexpr int LOWEST_HZ = 585, HIGHEST_HZ = 7100;

// Plays a scale over all frequencies, without gaps between the tones.
class Scale : public QObject {
public:
    Scale(SoundPanel &panel, const Dev &device) : QObject(&panel), panel_(panel), device_(device) {
        timer_.setInterval(25);
        connect(&timer_, &QTimer::timeout, this, &Scale::play_tone);
        connect(&panel.tab, &PluginBase::paused, &timer_, &QTimer::stop);
    }

    void start() {
        frequency_ = LOWEST_HZ;
        panel_.lock();
        timer_.start();
        play_tone();
    }

private:
    void play_tone() {
        if (std::exchange(sending_, true))
            return;
        panel_.show_status(QString::number(frequency_) + "Hz");
        panel_.tab.queue_for(
            this, [device = device_, frequency = frequency_] { device.beep(40, frequency); },
            [this] {
                sending_ = false;
                frequency_ += 50;
                if (frequency_ > HIGHEST_HZ)
                    timer_.stop();
            },
            OnFailure::count, [this] { sending_ = false; }); // the timer repeats this tone
    }

    SoundPanel &panel_;
    const Dev device_;
    QTimer timer_;
    int frequency_ = LOWEST_HZ;
    bool sending_ = false;
};

static void calibrate(SoundPanel &panel, const Dev &device) {
    const auto show_failure = [&panel] { panel.show_status("Status: Calibration failed"); };
    panel.show_status("Status: Calibrating...");
    panel.tab.queue_for(
        &panel, [device] { return device.calibrate(); },
        [=, &panel](bool done) {
            done ? panel.show_status("Status: New calibration stored in EEPROM") : show_failure();
        },
        OnFailure::count, show_failure);
}

static void build(SoundPanel &panel, const Dev &device) {
    QSpinBox *frequency = number(LOWEST_HZ, HIGHEST_HZ, 1000), *duration = number(0, INT_MAX, 1000);
    panel.add_field("Frequency (585 - 7100 Hz):", frequency);
    const bool has_stoppable_beep = panel.tab.firmware_version() >= Version{2, 0, 2};
    panel.add_field("Duration [ms]:", duration, panel.make_player("Send Beep", [=, &panel] {
        const auto beep = std::bind_front(&Dev::beep, device, duration->value(), frequency->value());
        if (duration->value() == 0 && has_stoppable_beep)
            panel.tab.queue(beep);
        else
            panel.play(beep);
    }));
    panel.add_morse_code(
        [=](const std::string &code) { return std::bind_front(&Dev::morse_code, device, code, frequency->value()); });

    auto *scale = new Scale(panel, device);
    auto *row = new CenteredRow(panel);
    row->add(panel.make_player("Play Scale", [scale] { scale->start(); }));
    row->add(button("Calibrate", [=, &panel] { calibrate(panel, device); }));
    panel.add_status(device);
}

static const RegisterTab<PanelTab<SoundPanel, Dev, build>> registered{"piezo_speaker"};

} // namespace piezo_speaker
