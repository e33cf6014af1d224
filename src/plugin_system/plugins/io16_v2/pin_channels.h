#pragma once

#include "plugin_system/plugins/io16/pin_panel.h"

// For modules that address each pin by its number.
template <class Dev> PinDevice pin_channels(const Dev &device, const QStringList &pins) {
    device.set_response_expected(Dev::FUNCTION_SET_CONFIGURATION, true); // so that errors are noticed
    PinDevice result{
        .pin_label = "Channel:",
        .configuration_label = "Configuration:",
        .pins = pins,
        .read_levels =
            [device] {
                const auto levels = device.get_value();
                return std::vector<bool>(levels.begin(), levels.end());
            },
        .read_configurations =
            [device](int channel) {
                const auto [direction, value] = device.get_configuration(channel);
                return std::vector{PinDevice::Configuration{direction == Dev::DIRECTION_IN, value}};
            },
        .pins_per_read = 1,
        .write =
            [device](int channel, const PinDevice::Configuration &configuration) {
                device.set_configuration(channel, configuration.input ? Dev::DIRECTION_IN : Dev::DIRECTION_OUT,
                                         configuration.value);
            },
        .monoflop = channel_monoflop(device),
    };
    result.monoflop.invalid_parameter_means_idle = true; // for inputs
    return result;
}
