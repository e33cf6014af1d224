#pragma once

#include <functional>

#include "plugin_system/parts/control_rows.h"
#include "widgets/pixels.h"
#include "widgets/scribble_widget.h"

namespace oled {

// A small monochrome display with a character set of its own. The functions may block.
struct PixelDisplay {
    int lines, positions; // lines of text, and characters per line
    int map_position;     // start position of the character map's lines

    std::function<void(int line, int position, const std::string &text)> write_line;
    std::function<void()> clear;
    std::function<void(const std::vector<bool> &pixels)> draw; // the whole screen

    OnFailure map_failure = OnFailure::report, drawing_failure = OnFailure::report;
};

// Adds controls to write a line of text, to show the character set, and to draw a picture for the display on the
// canvas. Its pixels in the foreground colour are set on the display. Returns the button that sends the picture.
QWidget *add_display(ControlRows &rows, const PixelDisplay &display, ScribbleWidget *canvas);

// Returns a slider with a spin box that also reports each digit while it is typed.
SliderSpin *display_slider(int minimum, int maximum);

// Adds a row of settings, below the canvas.
template <class Dev> void add_display_settings(ControlRows &rows, const Dev &device, int maximum_contrast) {
    using Configuration = typename Dev::DisplayConfiguration;
    Access<Configuration> configuration =
        access(device, &Dev::get_display_configuration, &Dev::set_display_configuration);
    if constexpr (requires { &Configuration::automatic_draw; })
        configuration.write = [write = configuration.write](Configuration values) {
            values.automatic_draw = true; // otherwise the display wouldn't show what the tab sends
            write(values);
        };

    rows.next_control_row();
    auto *settings = rows.add_settings(configuration, {.write_back = WriteBack::each_change});
    settings->add("Contrast:", &Configuration::contrast, display_slider(0, maximum_contrast));
    if constexpr (requires { &Configuration::backlight; })
        settings->add("Backlight:", &Configuration::backlight, display_slider(0, 100));
    settings->add({}, &Configuration::invert, flag("Invert Pixels"));
}

} // namespace oled
