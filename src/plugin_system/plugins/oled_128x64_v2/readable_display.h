#pragma once

#include <atomic>

#include "plugin_system/parts/confirm_while_running.h"
#include "plugin_system/parts/picture_reader.h"
#include "plugin_system/plugins/oled_128x64/pixel_display.h"

namespace oled {

// Builds the tab of a 128 x 64 display whose pixels can also be read. The canvas starts with the display's picture.
template <class Dev>
void build_readable_display(ControlRows &rows, const Dev &device, ScribbleWidget *canvas, int maximum_contrast,
                            OnFailure map_failure) {
    confirm_while_running(rows.tab, Dev::FUNCTION_WRITE_LINE);
    const auto changed = std::make_shared<std::atomic<bool>>(false); // set if the display is changed during a read
    const auto changing = [changed](auto change) {
        return [=](const auto &...values) {
            *changed = true;
            change(values...);
        };
    };
    QWidget *draw =
        add_display(rows,
                    {.lines = 8,
                     .positions = 22,
                     .map_position = 8,
                     .write_line = changing(std::bind_front(&Dev::write_line, device)),
                     .clear = changing(std::bind_front(&Dev::clear_display, device)),
                     .draw = [device](const std::vector<bool> &pixels) { device.write_pixels(0, 0, 127, 63, pixels); },
                     .map_failure = map_failure,
                     .drawing_failure = OnFailure::count},
                    canvas);
    add_display_settings(rows, device, maximum_contrast);

    // Drawing is disabled during a read, since the picture would overwrite what the user draws meanwhile.
    const auto allow_drawing = [canvas, draw](bool allowed) {
        forbid(canvas, draw, !allowed);
        forbid(draw, canvas, !allowed);
    };
    auto *reading = new QTimer(canvas);
    reading->setSingleShot(true);
    QObject::connect(reading, &QTimer::timeout, canvas, [=, reader = std::make_shared<PictureReader>(rows.tab)] {
        *changed = false;
        reader->read({.width = 128,
                      .height = 64,
                      .read = [device](int first, int last) { return device.read_pixels(0, first, 127, last); },
                      .on_read =
                          [=](const std::vector<bool> &pixels) {
                              if (*changed)
                                  return reading->start();
                              paint_pixels(canvas->image(), pixels, canvas->foreground_color(),
                                           canvas->background_color());
                              canvas->update();
                              allow_drawing(true);
                          },
                      .on_failure = [allow_drawing] { allow_drawing(true); }});
    });
    QObject::connect(&rows.tab, &PluginBase::started, reading, [=] {
        allow_drawing(false);
        reading->start();
    });
}

} // namespace oled
