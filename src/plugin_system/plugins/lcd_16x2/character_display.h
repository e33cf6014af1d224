#pragma once

#include "plugin_system/parts/control_rows.h"
#include "plugin_system/plugins/lcd_16x2/character_editor.h"

namespace character_display {

struct Cursor {
    bool shown, blinking;
};

// Access to a text display with push buttons beside it. The functions may block.
struct CharacterDisplay {
    int lines, columns;
    int buttons, present_buttons; // some modules lack the last one
    QStringList unread = {};      // texts of the switches until their states are read

    std::function<void(int line, int position, const std::string &text)> write_line;
    std::function<void()> clear;
    Access<bool> backlight;
    Access<Cursor> cursor;
    CustomCharacters characters;
    Callback<uint8_t> pressed, released;
};

void add_display(ControlRows &rows, const CharacterDisplay &display);

// Adds the device's functions to the description, then the controls to the tab.
template <class Dev> void build_character_display(ControlRows &rows, const Dev &device, CharacterDisplay display) {
    display.write_line = std::bind_front(&Dev::write_line, device);
    display.clear = std::bind_front(&Dev::clear_display, device);
    display.backlight = {[device] { return device.is_backlight_on(); },
                         [device](bool on) { on ? device.backlight_on() : device.backlight_off(); }};
    display.cursor = {[device] {
                          const auto config = device.get_config();
                          return Cursor{config.cursor, config.blinking};
                      },
                      [device](const Cursor &cursor) { device.set_config(cursor.shown, cursor.blinking); }};
    display.characters = {std::bind_front(&Dev::get_custom_character, device),
                          std::bind_front(&Dev::set_custom_character, device), [device] {
                              device.clear_display();
                              device.write_line(0, 0, "0:\x08 1:\x09 2:\x0A 3:\x0B");
                              device.write_line(1, 0, "4:\x0C 5:\x0D 6:\x0E 7:\x0F");
                          }};
    display.pressed = Dev::CALLBACK_BUTTON_PRESSED;
    display.released = Dev::CALLBACK_BUTTON_RELEASED;
    add_display(rows, display);
}

} // namespace character_display
