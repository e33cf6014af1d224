#include "bindings/quorblet_segment_display_4x7_v2.h"
#include "plugin_system/plugins/segment_display_4x7/segment_panel.h"

namespace segment_display_4x7_v2 {

using namespace segment_display;
using Dev = QuorbletSegmentDisplay4x7V2;

static Picture read(const Dev &device) {
    const Dev::Segments answer = device.get_segments();
    Picture picture;
    auto next = picture.begin();
    for (const auto *digit : {&answer.digit0, &answer.digit1, &answer.digit2, &answer.digit3})
        next = std::copy(digit->begin(), digit->end(), next);
    next = std::copy(answer.colon.begin(), answer.colon.end(), next);
    *next = answer.tick;
    return picture;
}

static void write(const Dev &device, const Picture &picture) {
    std::array<std::array<bool, DIGIT_SEGMENTS>, 4> digits;
    for (size_t i = 0; i < COLON; ++i)
        digits[i / DIGIT_SEGMENTS][i % DIGIT_SEGMENTS] = picture[i];
    device.set_segments(digits[0], digits[1], digits[2], digits[3], {picture[COLON], picture[COLON + 1]},
                        picture[TICK]);
}

static void build(ControlRows &rows, const Dev &device) {
    auto *panel = new SegmentPanel(Dots::each);
    rows.add_row(panel);

    auto *segments = rows.add_settings<Picture>(
        {[device] { return read(device); }, [device](const Picture &picture) { write(device, picture); }});
    segments->follow([panel](const Picture &picture) { panel->show_picture(picture); });
    rows.add_settings<uint8_t>({[device] { return std::min(device.get_brightness(), BRIGHTEST); },
                                [device](uint8_t brightness) { device.set_brightness(brightness); }})
        ->add("Brightness:", brightness_choice())
        ->follow([panel](uint8_t brightness) { panel->show_brightness(brightness); });
    rows.center_controls();

    add_counter(
        rows, panel,
        {.set_picture = [segments](const Picture &picture) { segments->edit([&](Picture &p) { p = picture; }); },
         .picture = segments,
         .start_counter = std::bind_front(&Dev::start_counter, device),
         .counter_finished = device.CALLBACK_COUNTER_FINISHED});
}

static const RegisterTab<ControlTab<Dev, build>> registered{"segment_display_4x7_v2"};

} // namespace segment_display_4x7_v2
