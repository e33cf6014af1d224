#pragma once

#include <functional>
#include <memory>
#include <vector>

#include <QObject>
#include <QPointer>
#include <QTimer>

#include "plugin_system/plugin_base.h"

class QComboBox;
class QDoubleSpinBox;
class QLabel;

// Access to a device's monoflops: outputs that are set for a given time and then flip back by themselves. A device with
// a single output has only channel 0.
struct MonoflopPort {
    struct State {
        int value;
        uint32_t time_ms, time_remaining_ms; // time_remaining_ms is 0 if no monoflop runs
    };
    using Done = std::function<void(int channel, int value)>;

    std::function<void(int channel, int value, uint32_t time_ms)> start;
    std::function<State(int channel)> read;
    std::function<void(PluginBase &tab, Done done)> listen;
    // Set if INVALID_PARAMETER from read() isn't a failure, but means that the channel is unavailable at present.
    bool invalid_parameter_means_idle = false;
};

template <class Dev> MonoflopPort single_monoflop(const Dev &device);
template <class Dev> MonoflopPort channel_monoflop(const Dev &device);
template <class Dev> MonoflopPort bitmask_monoflop(const Dev &device); // bit i of the masks is channel i

// Controls the monoflops of a tab: starts them, shows the remaining time in the channel's spin box, and reports output
// changes. The channel's inputs are disabled while its monoflop runs.
class Monoflop : public QObject {
public:
    struct Channel {
        int number;
        QComboBox *value; // item data are the values to send
        QDoubleSpinBox *time;
        QLabel *time_remaining = nullptr;
    };

    // Creates the input widgets. Screen readers say the title of the output, which may be empty.
    static Channel make_channel(int number, const QString &title, const QString &on, const QString &off);

    Monoflop(PluginBase &tab, MonoflopPort port, const std::vector<Channel> &channels,
             std::function<void(int channel, int value)> value_changed = {});

    void read(); // the state of all monoflops, as each start of the tab does
    void trigger(int channel);
    bool active(int channel) const;
    void abort_tracking(int channel);

private:
    struct Track : Channel {
        explicit Track(const Channel &channel) : Channel(channel) {}

        uint32_t time_ms = 1000; // as last set or read; the spin box shows the remaining time
        bool running = false;
        std::optional<int> last_value;
        std::unique_ptr<QObject> reading; // context of the pending read; a new read replaces it
    };

    Track *find(int channel);
    void read(Track &track);
    void show(Track &track, const MonoflopPort::State &state);
    void set_running(Track &track, bool running);
    void show_remaining(const Track &track, uint32_t time_ms);
    void end_tracking(Track &track);
    void poll();
    void report(Track &track, int value);

    PluginBase &tab_;
    const MonoflopPort port_;
    std::vector<Track> tracks_;
    const std::function<void(int, int)> value_changed_;
    QTimer timer_;
};

template <class Dev> MonoflopPort single_monoflop(const Dev &device) {
    MonoflopPort port;
    port.start = [device](int, int value, uint32_t time_ms) { device.set_monoflop(value != 0, time_ms); };
    port.read = [device](int) {
        const auto [value, time_ms, time_remaining_ms] = device.get_monoflop();
        return MonoflopPort::State{value, time_ms, time_remaining_ms};
    };
    port.listen = [device](PluginBase &tab, MonoflopPort::Done done) {
        tab.on_callback(device.CALLBACK_MONOFLOP_DONE, [done](auto value) { done(0, value); });
    };
    return port;
}

template <class Dev> MonoflopPort channel_monoflop(const Dev &device) {
    MonoflopPort port;
    port.start = [device](int channel, int value, uint32_t time_ms) {
        device.set_monoflop(channel, value != 0, time_ms);
    };
    port.read = [device](int channel) {
        const auto [value, time_ms, time_remaining_ms] = device.get_monoflop(channel);
        return MonoflopPort::State{value, time_ms, time_remaining_ms};
    };
    port.listen = [device](PluginBase &tab, MonoflopPort::Done done) {
        tab.on_callback(device.CALLBACK_MONOFLOP_DONE, [done](auto channel, auto value) { done(channel, value); });
    };
    return port;
}

template <class Dev> MonoflopPort bitmask_monoflop(const Dev &device) {
    MonoflopPort port = channel_monoflop(device);
    port.start = [device](int channel, int value, uint32_t time_ms) {
        device.set_monoflop(1 << channel, value << channel, time_ms);
    };
    port.listen = [device](PluginBase &tab, MonoflopPort::Done done) {
        tab.on_callback(device.CALLBACK_MONOFLOP_DONE, [done](auto selection_mask, auto value_mask) {
            for (int channel = 0; selection_mask >> channel; ++channel) {
                if (selection_mask >> channel & 1)
                    done(channel, value_mask >> channel & 1);
            }
        });
    };
    return port;
}
