#pragma once

#include "plugin_system/parts/control_rows.h"
#include "plugin_system/parts/switched_outputs.h"

struct Relay {
    SwitchedOutputs::Channel channel;
    QComboBox *led_config = nullptr; // null for modules without channel LEDs
};

// Adds large pictures of one or two relays, each with its switch and monoflop.
void build_relays(ControlRows &panel, const OutputDevice &device, const std::vector<Relay> &relays);

// For devices with a single relay.
template <class Dev> void build_solid_state_relay(ControlRows &panel, const Dev &device) {
    const QString folder = "plugin_system/plugins/solid_state_relay/";
    build_relays(panel,
                 {
                     .read = [device] { return std::vector{device.get_state()}; },
                     .write = [device](int, bool on) { device.set_state(on); },
                     .monoflop = single_monoflop(device),
                 },
                 {{{0, {folder + "relay_a.bmp", folder + "relay_b.bmp"}}}});
}

// For devices with the relays 0 and 1.
template <class Dev> OutputDevice two_relays(const Dev &device) {
    return {
        .read =
            [device] {
                const auto value = device.get_value();
                return std::vector{value.channel0, value.channel1};
            },
        .write = [device](int channel, bool on) { device.set_selected_value(channel, on); },
        .monoflop = channel_monoflop(device),
    };
}
