#pragma once

#include <array>
#include <functional>
#include <optional>

#include <QGroupBox>

class PluginBase;
class QLabel;
class QPushButton;

// Two buttons, each with an LED. For both generations.
class DualButtonPanel : public QWidget {
public:
    // Both generations use these values.
    enum LedState { AUTO_TOGGLE_ON = 0, AUTO_TOGGLE_OFF = 1, ON = 2, OFF = 3 };
    enum ButtonState { PRESSED = 0, RELEASED = 1 };

    using SetLedState = std::function<void(int led_l, int led_r)>;

    DualButtonPanel(PluginBase &tab, const QString &title_l, const QString &title_r, const SetLedState &set_led_state);

    std::function<void()> on_switched = [] {}; // called when the user switches an LED, after the write is queued

    void show_led_states(int led_l, int led_r);
    void show_button_states(int button_l, int button_r);

private:
    struct Side {
        std::optional<int> led_state; // nullopt until first read
        int button_state = RELEASED;
        QLabel *status;
        QPushButton *led_on, *led_off, *auto_toggle;

        void update() const;
    };

    std::array<Side, 2> sides_;
};
