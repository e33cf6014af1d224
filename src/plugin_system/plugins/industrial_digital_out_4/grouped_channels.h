#pragma once

#include <array>
#include <functional>
#include <vector>

#include "core/bits.h"
#include "plugin_system/parts/control_rows.h"
#include "plugin_system/parts/switched_outputs.h"

// Up to four modules on one main board can be grouped into a device with sixteen channels. Each of the four slots has
// four channels, and contains the port of a module or 'n'. Without a group, a module has its own four channels.
struct ModuleGroup {
    using Ports = std::array<char, 4>;

    std::function<int()> read_available; // bit mask of the ports whose modules can join
    std::function<Ports()> read;
    std::function<void(const Ports &)> write;
    bool available_changes; // if false, the mask isn't read again once it is known
};

template <class Dev> ModuleGroup module_group(const Dev &device, bool available_changes) {
    return {[device] { return device.get_available_for_group(); }, [device] { return device.get_group(); },
            [device](const ModuleGroup::Ports &ports) { device.set_group(ports); }, available_changes};
}

// Shows the selectors for a module's group and, below them, the channels that are available.
class GroupedChannels : public QObject {
public:
    using Listener = std::function<void(const std::vector<int> &served)>;

    GroupedChannels(ControlRows &panel, const ModuleGroup &group);

    void add(QWidget *picture, QWidget *value); // the next of the sixteen channels
    void on_read(Listener f) { on_read_ = std::move(f); }
    void on_set(Listener f) { on_set_ = std::move(f); } // called after the write is queued

private:
    void read();
    void show(const ModuleGroup::Ports &ports);
    ModuleGroup::Ports selected_ports() const;
    void set();

    PluginBase &tab_;
    const ModuleGroup group_;
    std::optional<int> available_;
    Question question_;
    ModuleGroup::Ports device_ports_; // last read or set
    std::array<QComboBox *, 4> selectors_;
    std::array<QWidget *, 4> blocks_;
    QPushButton *set_;
    int channel_count_ = 0;
    Listener on_read_, on_set_;
};

// Adds sixteen outputs with their monoflops.
void build_grouped_outputs(ControlRows &panel, const ModuleGroup &group, const OutputDevice &device,
                           const StatePicture::Files &pictures, const QString &monoflop_value_label);

template <class Dev> OutputDevice grouped_outputs(const Dev &device) {
    MonoflopPort monoflop = bitmask_monoflop(device);
    monoflop.invalid_parameter_means_idle = true; // for channels outside the group
    return {
        .read = [device] { return to_bits(device.get_value(), 16); },
        .write = [device](int channel, bool on) { device.set_selected_values(1 << channel, int(on) << channel); },
        .monoflop = monoflop,
    };
}
