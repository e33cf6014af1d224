#include "plugin_system/plugins/oled_128x64/pixel_display.h"

#include <atomic>

#include "bindings/error.h"
#include "core/latin1.h"
#include "widgets/latin1_edit.h"
#include "widgets/number_choice.h"

namespace oled {

SliderSpin *display_slider(int minimum, int maximum) {
    auto *control = new SliderSpinRow({.minimum = minimum,
                                       .maximum = maximum,
                                       .initial = minimum,
                                       .follow = SliderSpinSyncer::Follow::value_changed});
    control->slider()->setMinimumWidth(150);
    return control;
}

namespace {

void add_text_line(ControlRows &rows, const PixelDisplay &display) {
    auto *line = choice_below(display.lines);
    auto *position = choice_below(display.positions);
    auto *text = latin1_edit(display.positions);
    text->setMinimumWidth(text->fontMetrics().horizontalAdvance(QString(display.positions + 2, '0'))); // fits all
    rows.add_control({"Line:", line});
    rows.add_control({"Pos:", position});
    rows.add_control({"Text:", text});
    rows.add_control(button("Send", [=, &tab = rows.tab, write = display.write_line] {
        tab.queue([write, line = line->currentIndex(), position = position->currentIndex(),
                   text = latin1(text->text())] { write(line, position, text); },
                  Ignore{}, OnFailure::report);
    }));
}

// Writes a character and its code on each line. first is the lowest code. Dragging the slider requests maps much faster
// than they can be written, so a map is abandoned as soon as a newer one is requested. If a line fails, the others are
// still written.
void write_character_map(PluginBase &tab, const PixelDisplay &display, int first,
                         const std::shared_ptr<std::atomic<int>> &newest) {
    tab.queue(
        [=, write = display.write_line, lines = display.lines, position = display.map_position, map = ++*newest] {
            std::exception_ptr failure;
            for (int line = 0; line < lines && map == *newest; ++line) {
                const int code = std::min(first, 256 - lines) + line;
                try {
                    write(line, position, latin1(QString("%1: ").arg(code, 3) + QChar(code)));
                } catch (const Error &) {
                    failure = std::current_exception();
                }
            }
            if (failure)
                std::rethrow_exception(failure);
        },
        Ignore{}, display.map_failure);
}

} // namespace

QWidget *add_display(ControlRows &rows, const PixelDisplay &display, ScribbleWidget *canvas) {
    PluginBase &tab = rows.tab;
    tab.layout()->setAlignment(&rows, Qt::AlignHCenter); // no wider than the canvas needs
    add_text_line(rows, display);

    rows.next_control_row();
    SliderSpin *first_character = display_slider(1, 255);
    rows.add_control({"Draw Character Map:", first_character});
    QObject::connect(first_character, &SliderSpin::value_changed, &tab,
                     [&tab, display, newest = std::make_shared<std::atomic<int>>()](int first) {
                         write_character_map(tab, display, first, newest);
                     });
    rows.add_control(button("Clear Display", tab.queued(display.clear)));

    rows.next_control_row();
    rows.add_control(canvas);
    rows.center_controls();

    rows.next_control_row();
    auto *draw = button("Draw on Display", [&tab, display, canvas] {
        tab.queue(
            [draw = display.draw, pixels = find_pixels(canvas->image(), canvas->foreground_color())] { draw(pixels); },
            Ignore{}, display.drawing_failure);
    });
    rows.add_control(draw);
    rows.add_control(button("Clear Image", [canvas] { canvas->clear_image(); }));
    rows.center_controls();
    return draw;
}

} // namespace oled
