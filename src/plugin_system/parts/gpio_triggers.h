#pragma once

#include <array>

#include <QGridLayout>
#include <QLabel>

#include "plugin_system/parts/settings.h"

// The two inputs of a motor driver. Each of their edges can stop the motor.
class GpioTriggers : public QWidget {
public:
    struct Options {
        int state_period_ms;
        bool keeps_callbacks; // keeps edge callbacks that other programs have enabled
    };

    template <class Dev> GpioTriggers(PluginBase &tab, const Dev &device, const Options &options);

private:
    // In the order of the selectors' items.
    enum Action { NO_ACTION, NORMAL_STOP, FULL_BRAKE };
    struct Actions {
        int rising, falling;
    };
    struct Channel {
        QLabel *state;
        QComboBox *rising, *falling;
        QSpinBox *debounce, *stop_deceleration;
    };

    GpioTriggers();
    template <class Dev> static Access<Actions> access_actions(const Dev &device, int channel, bool keeps_callbacks);

    std::array<Channel, 2> channels_;
};

template <class Dev>
GpioTriggers::GpioTriggers(PluginBase &tab, const Dev &device, const Options &options) : GpioTriggers() {
    using Configuration = typename Dev::GPIOConfiguration;
    for (int i = 0; i < 2; ++i)
        (new SettingsGroup(tab, access(device, &Dev::get_gpio_configuration, &Dev::set_gpio_configuration, i), {},
                           {.when = WriteWhen::each_step}))
            ->add({}, &Configuration::debounce, channels_[i].debounce)
            ->add({}, &Configuration::stop_deceleration, channels_[i].stop_deceleration);
    for (int i = 0; i < 2; ++i)
        (new SettingsGroup(tab, access_actions(device, i, options.keeps_callbacks), {},
                           {.on_failure = options.keeps_callbacks ? OnFailure::count : OnFailure::report}))
            ->add({}, &Actions::rising, channels_[i].rising)
            ->add({}, &Actions::falling, channels_[i].falling);
    tab.poll([device] { return device.get_gpio_state(); },
             [this](const auto &high) {
                 for (size_t i = 0; i < channels_.size(); ++i)
                     channels_[i].state->setText(high[i] ? "High" : "Low");
             },
             options.state_period_ms);
}

template <class Dev>
Access<GpioTriggers::Actions> GpioTriggers::access_actions(const Dev &device, int channel, bool keeps_callbacks) {
    const auto find = [](uint32_t mask, uint32_t full_brake, uint32_t normal_stop) {
        return mask & full_brake ? FULL_BRAKE : mask & normal_stop ? NORMAL_STOP : NO_ACTION;
    };
    const auto choose = [](int action, uint32_t full_brake, uint32_t normal_stop) {
        return action == FULL_BRAKE ? full_brake : action == NORMAL_STOP ? normal_stop : 0;
    };
    return {[=] {
                const uint32_t mask = device.get_gpio_action(channel);
                return Actions{
                    find(mask, Dev::GPIO_ACTION_FULL_BRAKE_RISING_EDGE, Dev::GPIO_ACTION_NORMAL_STOP_RISING_EDGE),
                    find(mask, Dev::GPIO_ACTION_FULL_BRAKE_FALLING_EDGE, Dev::GPIO_ACTION_NORMAL_STOP_FALLING_EDGE)};
            },
            [=](const Actions &actions) {
                const uint32_t callbacks =
                    keeps_callbacks ? device.get_gpio_action(channel) & (Dev::GPIO_ACTION_CALLBACK_RISING_EDGE |
                                                                         Dev::GPIO_ACTION_CALLBACK_FALLING_EDGE)
                                    : 0;
                device.set_gpio_action(channel, callbacks |
                                                    choose(actions.rising, Dev::GPIO_ACTION_FULL_BRAKE_RISING_EDGE,
                                                           Dev::GPIO_ACTION_NORMAL_STOP_RISING_EDGE) |
                                                    choose(actions.falling, Dev::GPIO_ACTION_FULL_BRAKE_FALLING_EDGE,
                                                           Dev::GPIO_ACTION_NORMAL_STOP_FALLING_EDGE));
            }};
}
