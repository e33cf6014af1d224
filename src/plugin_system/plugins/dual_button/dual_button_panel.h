#pragma once

#include <array>
#include <functional>
#include <optional>

#include <QGroupBox>

#include "plugin_system/parts/access.h"
#include "plugin_system/parts/question.h"

class QLabel;
class QPushButton;

// Two buttons, each with an LED. For both generations.
class DualButtonPanel : public QWidget {
public:
    // Both generations use these values.
    enum LedState { AUTO_TOGGLE_ON = 0, AUTO_TOGGLE_OFF = 1, ON = 2, OFF = 3 };
    enum ButtonState { PRESSED = 0, RELEASED = 1 };

    using LedStates = std::pair<int, int>; // left, right

    template <class Dev>
    DualButtonPanel(PluginBase &tab, const Dev &device, const QString &title_l, const QString &title_r)
        : DualButtonPanel(tab, title_l, title_r,
                          {[device] {
                               const auto leds = device.get_led_state();
                               return LedStates(leds.led_l, leds.led_r);
                           },
                           [device](const LedStates &leds) { device.set_led_state(leds.first, leds.second); }}) {}

    void read_leds();           // drops an answer that is still pending
    void read_leds_regularly(); // does nothing while an answer is pending, or a slow one would always be dropped
    void show_button_states(int button_l, int button_r);

private:
    DualButtonPanel(PluginBase &tab, const QString &title_l, const QString &title_r, const Access<LedStates> &leds);

    struct Side {
        std::optional<int> led_state; // nullopt until first read
        int button_state = RELEASED;
        QLabel *status;
        QPushButton *led_on, *led_off, *auto_toggle;

        void update() const;
    };

    void show_led_states(int led_l, int led_r);

    std::array<Side, 2> sides_;
    const Access<LedStates> leds_;
    Question led_states_; // asked again after each click, since earlier answers are stale
};
