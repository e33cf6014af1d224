#pragma once

#include <QFormLayout>

#include "plugin_system/plugin_base.h"
#include "widgets/fixed_size_label.h"
#include "widgets/value_control.h"

namespace remote_switch {

// Functions of a module that transmits codes to sockets and dimmers. They may block.
struct Transmitter {
    std::function<void(int repeats)> set_repeats;
    std::function<void(int house_code, int receiver_code, int switch_to)> switch_a;
    std::function<void(int address, int unit, int switch_to)> switch_b;
    std::function<void(int address, int unit, int dim_value)> dim_b;
    std::function<void(char system_code, int device_code, int switch_to)> switch_c;
    std::function<bool()> is_switching;
    Callback<> switching_done;
    bool only_type_a = false;
    bool first_generation = false; // group boxes around the codes; "all units" needs an address, too
};

template <class Dev> Transmitter make_transmitter(const Dev &device) {
    return {.set_repeats = std::bind_front(&Dev::set_repeats, device),
            .switch_a = std::bind_front(&Dev::switch_socket_a, device),
            .switch_b = std::bind_front(&Dev::switch_socket_b, device),
            .dim_b = std::bind_front(&Dev::dim_socket_b, device),
            .switch_c = std::bind_front(&Dev::switch_socket_c, device),
            .is_switching = [device] { return device.get_switching_state() == Dev::SWITCHING_STATE_BUSY; },
            .switching_done = device.CALLBACK_SWITCHING_DONE};
}

// Controls to switch sockets by their codes. A click disables its row of buttons until the module has finished.
class SocketForm : public QWidget {
public:
    SocketForm(PluginBase &tab, const Transmitter &transmitter);

private:
    enum Type { A_SWITCH, B_SWITCH, B_DIMMER, C_SWITCH };
    using Types = std::vector<int>;

    template <class W> W *add_field(const QString &label, W *control, const Types &types);
    QSpinBox *add_code(const QString &title, const QStringList &bits);
    void add_buttons(const std::vector<std::pair<QString, int>> &buttons, const QString &busy, const Types &types);
    void reserve_space();
    void show_type();
    void send(int switch_to);
    std::function<void()> make_call(int switch_to) const; // from the entered values
    void unlock();
    void unlock_if_done(); // the callback may have been missed while the connection was lost

    PluginBase &tab_;
    const Transmitter transmitter_;
    QFormLayout *const form_;
    std::vector<std::pair<QWidget *, Types>> fields_; // with the types that use them
    std::vector<std::pair<QPushButton *, QString>> buttons_;
    QComboBox *type_, *system_code_;
    QSpinBox *house_code_, *receiver_code_, *address_, *unit_, *device_code_, *repeats_;
    SliderSpin *dim_value_;
    QCheckBox *switch_all_;
    bool sending_ = false;
};

} // namespace remote_switch
