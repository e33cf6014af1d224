#pragma once

#include <atomic>

#include "plugin_system/parts/motor_panel.h"
#include "plugin_system/plugins/servo/servo_status_grid.h"

namespace servo {

// Differences between servo drivers, apart from their functions.
struct ServoDriver {
    int outputs;
    int all_outputs;                   // output number that stands for all outputs
    WriteBack write_back;              // after an output was selected and read
    int longest_pulse, longest_period; // µs
    QString last_column;               // title in the grid
};

// The tab of a servo driver. The controls apply to the selected output, or to all of them. The grid shows each output.
class ServoPanel : public MotorPanel {
public:
    explicit ServoPanel(PluginBase &tab) : ServoPanel(tab, new ServoStatusGrid) {}

    ServoStatusGrid *const grid;

    void add_outputs(const ServoDriver &driver);
    // The device's number for the selected output, or for all outputs. Can be read by any thread.
    std::shared_ptr<const std::atomic<int>> selected() const { return selected_; }
    bool is_all_selected() const { return *selected_ == driver_.all_outputs; }

    SliderSpinColumn *add_slider(const QString &title, int maximum, int page_step = 1000) {
        return MotorPanel::add_slider(title, {.maximum = maximum, .page_step = page_step, .arrows = false});
    }

    // The settings are read in the order of these calls.
    template <class F> void add_enabled(F make_access);
    template <class Dev> void add_position(const Dev &device);
    template <class Dev> void add_period(const Dev &device);
    template <class Dev> void add_limits(const Dev &device); // of the degrees and pulse widths
    // For controls that are already in a layout. make_access gets the number of an output.
    template <class F> auto *add_output_settings(F make_access, WriteBack write_back);

private:
    struct Limits {
        QSpinBox *minimum, *maximum;
    };

    ServoPanel(PluginBase &tab, ServoStatusGrid *grid) : MotorPanel(tab, grid), grid(grid) {}

    template <class Record, class F> SettingsGroup<Record> *add_limits(F make_access, const Limits &limits);
    void limit_position();
    void show_degrees(int minimum, int maximum);

    ServoDriver driver_;
    const std::shared_ptr<std::atomic<int>> selected_ = std::make_shared<std::atomic<int>>(0);
    QComboBox *selector_ = nullptr;
    QCheckBox *enable_ = nullptr;
    Limits pulse_width_, degrees_;
    SliderSpinColumn *position_ = nullptr;
    SettingsGroup<int16_t> *position_settings_ = nullptr;
};

// Returns a make_access function for add_output_settings().
template <class Dev, class Getter, class Setter> auto output_access(const Dev &device, Getter get, Setter set) {
    return [=](int output) { return access(device, get, set, output); };
}

template <class F> auto *ServoPanel::add_output_settings(F make_access, WriteBack write_back) {
    // When an output is selected, the controls still have the limits of the previous one. If its position is beyond
    // them, the servo moves to the nearest limit.
    const SettingsOptions options{
        .write_back = write_back, .on_failure = OnFailure::ignore, .keep_in_limits = write_back != WriteBack::never};
    auto *settings = new SettingsGroup(tab, make_access(*selected_), {}, options);
    connect(selector_, qOverload<int>(&QComboBox::currentIndexChanged), settings, [=, this] {
        auto access = make_access(*selected_);
        if (is_all_selected())
            access.read = {};
        settings->turn_to(access);
    });
    return settings;
}

template <class F> void ServoPanel::add_enabled(F make_access) {
    add_output_settings(make_access, driver_.write_back)->add({}, enable_);
    const auto clear = [this] {
        if (is_all_selected())
            enable_->setChecked(false);
    };
    connect(selector_, qOverload<int>(&QComboBox::currentIndexChanged), enable_, clear);
    connect(&tab, &PluginBase::started, enable_, clear);
}

template <class Dev> void ServoPanel::add_position(const Dev &device) {
    position_ = MotorPanel::add_slider("Position<br>(°/100)",
                                       {.minimum = -9000, .maximum = 9000, .page_step = 1000, .arrows = false});
    position_settings_ =
        add_output_settings(output_access(device, &Dev::get_position, &Dev::set_position), driver_.write_back)
            ->add({}, position_);
}

template <class Dev> void ServoPanel::add_period(const Dev &device) {
    auto *period = MotorPanel::add_slider(
        "Period\n(µs)",
        {.minimum = 1, .maximum = driver_.longest_period, .initial = 19500, .page_step = 1000, .arrows = false});
    add_output_settings(output_access(device, &Dev::get_period, &Dev::set_period), driver_.write_back)->add({}, period);
}

template <class Dev> void ServoPanel::add_limits(const Dev &device) {
    // Connected before the settings, so that a clamped position is written before the new limits.
    for (const QSpinBox *limit : {degrees_.minimum, degrees_.maximum})
        connect(limit, &QSpinBox::editingFinished, this, &ServoPanel::limit_position);

    // Until the limits have been read, those of the previous output would cut off what the user enters.
    const auto wait_for_limits = [this] { forbid(position_, this, !is_all_selected()); };
    wait_for_limits();
    connect(selector_, qOverload<int>(&QComboBox::currentIndexChanged), this, wait_for_limits);

    using Degree = typename Dev::Degree;
    add_limits<Degree>(output_access(device, &Dev::get_degree, &Dev::set_degree), degrees_)
        ->follow([this](const Degree &degrees) {
            show_degrees(degrees.min, degrees.max);
            forbid(position_, this, false);
        });
    add_limits<typename Dev::PulseWidth>(output_access(device, &Dev::get_pulse_width, &Dev::set_pulse_width),
                                         pulse_width_);
}

template <class Record, class F> SettingsGroup<Record> *ServoPanel::add_limits(F make_access, const Limits &limits) {
    auto *settings = add_output_settings(make_access, WriteBack::never)
                         ->add({}, &Record::min, limits.minimum)
                         ->add({}, &Record::max, limits.maximum);
    settings->write_if([](const Record &limits) { return limits.min < limits.max; });
    return settings;
}

} // namespace servo
