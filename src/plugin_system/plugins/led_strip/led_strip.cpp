#include "bindings/quorblet_led_strip.h"

#include "plugin_system/parts/callback_switch.h"
#include "plugin_system/plugins/led_strip/strip_panel.h"

namespace led_strip {

namespace {

// Number of LEDs per packet, without and with white.
constexpr int RGB_LEDS = 16, RGBW_LEDS = 12;

// Calls send with the index of the first LED, the number of LEDs, and their channels.
template <size_t SIZE, class F> void send_in_packets(const Frame &frame, F send) {
    for (size_t first = 0; first < frame.size(); first += SIZE) {
        const size_t count = std::min(SIZE, frame.size() - first);
        std::array<uint8_t, SIZE> r{}, g{}, b{}, w{};
        for (size_t i = 0; i < count; ++i) {
            const Led &led = frame[first + i];
            r[i] = led.r;
            g[i] = led.g;
            b[i] = led.b;
            w[i] = led.w;
        }
        send(first, count, r, g, b, w);
    }
}

void send_frame(const QuorbletLEDStrip &device, const Frame &frame, int channels) {
    if (channels == 3)
        send_in_packets<RGB_LEDS>(frame, [&](size_t first, size_t count, const auto &r, const auto &g, const auto &b,
                                             const auto &) { device.set_rgb_values(first, count, r, g, b); });
    else
        send_in_packets<RGBW_LEDS>(frame, [&](size_t first, size_t count, const auto &r, const auto &g, const auto &b,
                                              const auto &w) { device.set_rgbw_values(first, count, r, g, b, w); });
}

void build(ControlRows &rows, const QuorbletLEDStrip &device) {
    const Version firmware = rows.tab.firmware_version();
    const bool has_clock_frequency = firmware >= Version{2, 0, 1}, has_chip_type = firmware >= Version{2, 0, 2},
               has_channel_mapping = firmware >= Version{2, 0, 6};

    StripKind kind = {
        .maximum_leds = [](int) { return 320; },
        .gradient_cycle = [](int leds, int channels) -> FrameAnimator::Cycle {
            const int length = std::max(leds, channels == 3 ? RGB_LEDS : RGBW_LEDS);
            return {length, length};
        },
        .send = [device](const Frame &frame, int channels) { send_frame(device, frame, channels); },
    };
    if (!has_channel_mapping) {
        kind.chips = 3;
        kind.chip_type_label = has_chip_type ? "Chip Type (FW Version >= 2.0.6 required for more chip types)"
                                             : "Chip Type (FW Version >= 2.0.2 required)";
        kind.channel_mapping_label = "Channel Mapping (FW Version >= 2.0.6 required)";
    }

    auto *panel = new StripPanel(rows, kind);
    if (has_chip_type)
        panel->add_chip_type(device);
    if (has_clock_frequency)
        panel->add_clock_frequency(device);
    else
        panel->clock_frequency->setValue(2'000'000);
    if (has_channel_mapping) {
        panel->add_channel_mapping(device);
        enable_while_running(rows.tab, {[device] { return device.is_frame_rendered_callback_enabled(); },
                                        [device] { device.enable_frame_rendered_callback(); },
                                        [device] { device.disable_frame_rendered_callback(); }});
    }
    panel->add_frames(device);
    rows.tab.on_callback(device.CALLBACK_FRAME_RENDERED,
                         [animator = panel->animator](int) { animator->frame_shown(); });
}

const RegisterTab<ControlTab<QuorbletLEDStrip, build>> registered{"led_strip"};

} // namespace

} // namespace led_strip
