#include "bindings/quorblet_led_strip_v2.h"

#include "plugin_system/parts/callback_switch.h"
#include "plugin_system/plugins/led_strip/strip_panel.h"

namespace led_strip_v2 {

using led_strip::Frame;
using led_strip::Led;

static void send_frame(const QuorbletLEDStripV2 &device, const Frame &frame, int channels) {
    std::vector<uint8_t> values;
    values.reserve(frame.size() * size_t(channels));
    for (const Led &led : frame) {
        values.insert(values.end(), {led.r, led.g, led.b});
        if (channels == 4)
            values.push_back(led.w);
    }
    device.set_led_values(0, values);
}

static void build(ControlRows &rows, const QuorbletLEDStripV2 &device) {
    enable_while_running(rows.tab, {[device] { return device.get_frame_started_callback_configuration(); },
                                    [device] { device.set_frame_started_callback_configuration(true); },
                                    [device] { device.set_frame_started_callback_configuration(false); }});

    constexpr int MAXIMUM_VALUES = 6144;
    auto *panel = new led_strip::StripPanel(
        rows, {
                  .maximum_leds = [](int channels) { return MAXIMUM_VALUES / channels; },
                  .gradient_cycle = [](int leds, int) -> led_strip::FrameAnimator::Cycle { return {leds, leds - 1}; },
                  .send = [device](const Frame &frame, int channels) { send_frame(device, frame, channels); },
              });
    panel->add_chip_type(device);
    panel->add_clock_frequency(device);
    panel->add_channel_mapping(device);
    panel->add_frames(device);
    rows.tab.on_callback(device.CALLBACK_FRAME_STARTED, [animator = panel->animator](int) { animator->frame_shown(); });
}

static const RegisterTab<ControlTab<QuorbletLEDStripV2, build>> registered{"led_strip_v2"};

} // namespace led_strip_v2
