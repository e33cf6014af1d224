#include "bindings/quorblet_segment_display_4x7.h"
#include "plugin_system/plugins/segment_display_4x7/segment_panel.h"

namespace segment_display_4x7 {

using namespace segment_display;
using Dev = QuorbletSegmentDisplay4x7;

struct Display {
    Picture picture;
    uint8_t brightness;
};

static Display read(const Dev &device) {
    const Dev::Segments answer = device.get_segments();
    Display display{.picture = {}, .brightness = std::min(answer.brightness, BRIGHTEST)};
    for (size_t i = 0; i < COLON; ++i)
        display.picture[i] = answer.segments[i / DIGIT_SEGMENTS] >> i % DIGIT_SEGMENTS & 1;
    display.picture[COLON] = display.picture[COLON + 1] = answer.colon;
    return display;
}

static void write(const Dev &device, const Display &display) {
    std::array<uint8_t, 4> segments{};
    for (size_t i = 0; i < COLON; ++i)
        segments[i / DIGIT_SEGMENTS] |= display.picture[i] << i % DIGIT_SEGMENTS;
    device.set_segments(segments, display.brightness, display.picture[COLON]);
}

static void build(ControlRows &rows, const Dev &device) {
    auto *panel = new SegmentPanel(Dots::colon_as_one);
    rows.add_row(panel);

    auto *settings = rows.add_settings<Display>(
        {[device] { return read(device); }, [device](const Display &display) { write(device, display); }});
    settings->add("Brightness:", &Display::brightness, brightness_choice())->follow([panel](const Display &display) {
        panel->show_brightness(display.brightness);
        panel->show_picture(display.picture);
    });
    rows.center_controls();

    add_counter(rows, panel,
                {.set_picture =
                     [settings](const Picture &picture) {
                         settings->edit([&](Display &display) { display.picture = picture; });
                     },
                 .picture = settings,
                 .start_counter = std::bind_front(&Dev::start_counter, device),
                 .counter_finished = device.CALLBACK_COUNTER_FINISHED});
}

static const RegisterTab<ControlTab<Dev, build>> registered{"segment_display_4x7"};

} // namespace segment_display_4x7
