#include "bindings/quorblet_dual_button.h"
#include "bindings/quorblet_dual_button_v2.h"
#include "bindings/quorblet_joystick.h"
#include "bindings/quorblet_joystick_v2.h"
#include "bindings/quorblet_led_strip.h"
#include "bindings/quorblet_led_strip_v2.h"
#include "bindings/quorblet_linear_poti.h"
#include "bindings/quorblet_linear_poti_v2.h"
#include "bindings/quorblet_motorized_linear_poti.h"
#include "bindings/quorblet_multi_touch.h"
#include "bindings/quorblet_multi_touch_v2.h"
#include "bindings/quorblet_real_time_clock.h"
#include "bindings/quorblet_real_time_clock_v2.h"
#include "bindings/quorblet_rgb_led_button.h"
#include "bindings/quorblet_rgb_led_matrix.h"
#include "bindings/quorblet_rotary_encoder.h"
#include "bindings/quorblet_rotary_encoder_v2.h"
#include "bindings/quorblet_rotary_poti.h"
#include "bindings/quorblet_rotary_poti_v2.h"
#include "bindings/quorblet_segment_display_4x7.h"
#include "bindings/quorblet_segment_display_4x7_v2.h"
#include "data_logger/device_rows.h"

template <class D> static KindSpec dual_button() {
    return kind<D>({
        value("Button State", &D::get_button_state, {"Left", "Right"}),
        value("LED State", &D::get_led_state, {"Left", "Right"}),
        chip_temperature(),
    });
}

// Linear and rotary potentiometers.
template <class D> static KindSpec poti() {
    return kind<D>({value("Position", &D::get_position), value("Analog Value", &D::get_analog_value)});
}

template <class D> static KindSpec poti_v2() {
    return kind<D>({value("Position", &D::get_position)});
}

using Electrodes = std::array<bool, 13>; // the last one is for proximity

static int electrode_mask(const Electrodes &electrodes) {
    int mask = 0;
    for (size_t i = 0; i < electrodes.size(); ++i)
        mask |= electrodes[i] << i;
    return mask;
}

template <class D, class GetState, class Enable, class GetEnabled>
static KindSpec multi_touch(GetState get_state, Enable enable, GetEnabled get_enabled) {
    std::vector<Subvalue> names = numbered_subvalues("Electrode {}", 12);
    names.emplace_back("Proximity");

    Setting electrodes;
    for (const Subvalue &electrode : names)
        electrodes.options.push_back(boolean(electrode.name, true));
    electrodes.apply = [enable](const Device &device, std::span<const int> arguments) {
        Electrodes enabled;
        std::ranges::copy(arguments, enabled.begin());
        std::invoke(enable, static_cast<const D &>(device), enabled);
    };
    electrodes.is_kept = [get_enabled](const Device &device, std::span<const int> arguments) {
        return std::ranges::equal(std::invoke(get_enabled, static_cast<const D &>(device)), arguments);
    };
    return kind<D>({value("State", get_state, names)},
                   {{{electrodes}},
                    setting(&D::set_electrode_sensitivity, &D::get_electrode_sensitivity,
                            integer("Electrode Sensitivity", 5, 201, 181))});
}

template <class D> static KindSpec real_time_clock() {
    return kind<D>({
        value("Date Time", &D::get_date_time,
              {"Year", "Month", "Day", "Hour", "Minute", "Second", "Centisecond", "Weekday"}),
        value("Timestamp", &D::get_timestamp, "ms"),
        chip_temperature(),
    });
}

template <class D> static KindSpec rotary_encoder() {
    return kind<D>({
        value("Count", [](const D &device) { return device.get_count(false); }),
        value("Pressed", &D::is_pressed),
        chip_temperature(),
    });
}

template <class D> static KindSpec leds() {
    return kind<D>({value("Supply Voltage", &D::get_supply_voltage, "mV"), chip_temperature()});
}

// Buttons, knobs, displays, LEDs and clocks.
std::vector<KindSpec> control_specs() {
    return {
        dual_button<QuorbletDualButton>(),
        dual_button<QuorbletDualButtonV2>(),
        kind<QuorbletJoystick>({
            value("Position", &QuorbletJoystick::get_position, {"X", "Y"}),
            value("Pressed", &QuorbletJoystick::is_pressed),
            value("Analog Value", &QuorbletJoystick::get_analog_value, {"X", "Y"}),
        }),
        kind<QuorbletJoystickV2>({
            value("Position", &QuorbletJoystickV2::get_position, {"X", "Y"}),
            value("Pressed", &QuorbletJoystickV2::is_pressed),
        }),
        leds<QuorbletLEDStrip>(),
        leds<QuorbletLEDStripV2>(),
        poti<QuorbletLinearPoti>(),
        poti_v2<QuorbletLinearPotiV2>(),
        kind<QuorbletMotorizedLinearPoti>({
            value("Position", &QuorbletMotorizedLinearPoti::get_position),
            chip_temperature(),
        }),
        multi_touch<QuorbletMultiTouch>(
            [](const QuorbletMultiTouch &device) { return to_bits<int>(device.get_touch_state(), 13); },
            [](const QuorbletMultiTouch &device, const Electrodes &enabled) {
                device.set_electrode_config(electrode_mask(enabled));
            },
            [](const QuorbletMultiTouch &device) { return to_bits<int>(device.get_electrode_config(), 13); }),
        multi_touch<QuorbletMultiTouchV2>(&QuorbletMultiTouchV2::get_touch_state,
                                          &QuorbletMultiTouchV2::set_electrode_config,
                                          &QuorbletMultiTouchV2::get_electrode_config),
        real_time_clock<QuorbletRealTimeClock>(),
        real_time_clock<QuorbletRealTimeClockV2>(),
        kind<QuorbletRGBLEDButton>({
            value("Button State", &QuorbletRGBLEDButton::get_button_state),
            chip_temperature(),
        }),
        leds<QuorbletRGBLEDMatrix>(),
        rotary_encoder<QuorbletRotaryEncoder>(),
        rotary_encoder<QuorbletRotaryEncoderV2>(),
        poti<QuorbletRotaryPoti>(),
        poti_v2<QuorbletRotaryPotiV2>(),
        kind<QuorbletSegmentDisplay4x7>({value("Counter Value", &QuorbletSegmentDisplay4x7::get_counter_value)}),
        kind<QuorbletSegmentDisplay4x7V2>({value("Counter Value", &QuorbletSegmentDisplay4x7V2::get_counter_value)}),
    };
}
