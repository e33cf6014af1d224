#pragma once

#include <array>
#include <optional>

#include <QGroupBox>

#include "plugin_system/parts/settings.h"

class QLabel;

// Two buttons, each with an LED. For both generations.
class DualButtonPanel : public QWidget {
public:
    // Both generations use these values.
    enum LedState { AUTO_TOGGLE_ON = 0, AUTO_TOGGLE_OFF = 1, ON = 2, OFF = 3 };
    enum ButtonState { PRESSED = 0, RELEASED = 1 };

    using Leds = SettingsGroup<std::array<int, 2>>; // left, right

    template <class Dev>
    DualButtonPanel(PluginBase &tab, const Dev &device, const QString &title_l, const QString &title_r)
        : DualButtonPanel(title_l, title_r,
                          new Leds(tab,
                                   {[device] {
                                        const auto leds = device.get_led_state();
                                        return std::array<int, 2>{leds.led_l, leds.led_r};
                                    },
                                    [device](const auto &leds) { device.set_led_state(leds[0], leds[1]); }},
                                   {})) {}

    Leds *const leds;

    void show_button_states(int button_l, int button_r);

private:
    DualButtonPanel(const QString &title_l, const QString &title_r, Leds *leds);

    struct Side {
        std::optional<int> led_state; // nullopt until first read
        int button_state = RELEASED;
        QLabel *status;
        QPushButton *led_on, *led_off, *auto_toggle;

        void update() const;
    };

    std::array<Side, 2> sides_;
};
