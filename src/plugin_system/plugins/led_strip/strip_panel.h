#pragma once

#include "plugin_system/parts/control_rows.h"
#include "plugin_system/plugins/led_strip/chip_settings.h"
#include "plugin_system/plugins/led_strip/frame_animator.h"
#include "widgets/fixed_size_label.h"

namespace led_strip {

// Differences between the generations.
struct StripKind {
    std::function<int(int channels)> maximum_leds;
    std::function<FrameAnimator::Cycle(int leds, int channels)> gradient_cycle; // hues is 0 if no gradient is possible
    std::function<void(const Frame &frame, int channels)> send;                 // may block

    int chips = 6; // number known to the firmware
    QString chip_type_label = "Chip Type:", channel_mapping_label = "Channel Mapping:";
};

// Configures an LED strip and tests it. The settings are read in the order in which they are added. Those that the
// firmware doesn't have stay disabled.
class StripPanel : public QObject {
public:
    StripPanel(ControlRows &rows, const StripKind &kind);

    FrameAnimator *const animator;
    QSpinBox *const clock_frequency;

    template <class Dev> void add_chip_type(const Dev &device) {
        chips_->add_chip_type(access(device, &Dev::get_chip_type, &Dev::set_chip_type));
    }
    template <class Dev> void add_clock_frequency(const Dev &device) {
        forbid(clock_frequency, this, false);
        new_setting(access(device, &Dev::get_clock_frequency, &Dev::set_clock_frequency))->add({}, clock_frequency);
    }
    template <class Dev> void add_channel_mapping(const Dev &device) {
        chips_->add_channel_mapping(access(device, &Dev::get_channel_mapping, &Dev::set_channel_mapping));
    }
    template <class Dev> void add_frames(const Dev &device) {
        tab_.read_every(
            1000, [device] { return device.get_supply_voltage(); },
            [this](int millivolts) { supply_voltage_->setText(shortest(millivolts / 1000.0) + "V"); });
        new_setting(access(device, &Dev::get_frame_duration, &Dev::set_frame_duration),
                    {.write_back = WriteBack::changed, .when = WriteWhen::each_step})
            ->add({}, frame_duration_);
    }

private:
    template <class Value> auto *new_setting(const Access<Value> &access, const SettingsOptions &options = {}) {
        return new SettingsGroup<Value>(tab_, access, {}, options);
    }
    void add_pictures(ControlRows &rows);
    void show_chip();
    void allow_gradient();
    std::function<void()> render();

    PluginBase &tab_;
    const StripKind kind_;
    ChipSettings *const chips_;
    QSpinBox *const leds_, *const frame_duration_;
    QSpinBox *const red_, *const green_, *const blue_, *const white_;
    QSlider *const brightness_, *const intensity_;
    QSpinBox *const speed_;
    QPushButton *gradient_ = nullptr;
    FixedSizeLabel *const supply_voltage_;
};

} // namespace led_strip
