#pragma once

#include <array>
#include <functional>

#include <QComboBox>

#include "plugin_system/plugin_base.h"
#include "widgets/scribble_widget.h"

namespace character_display {

constexpr int CUSTOM_CHARACTERS = 8;

// A byte for each row of pixels, with the rightmost one in the lowest bit.
using Character = std::array<uint8_t, 8>;

// The characters that a display keeps for its user. The functions may block.
struct CustomCharacters {
    std::function<Character(int index)> read;
    std::function<void(int index, const Character &character)> write;
    std::function<void()> show_all;
};

// Draws them.
class CharacterEditor : public QWidget {
public:
    CharacterEditor(PluginBase &tab, const CustomCharacters &characters);

private:
    Character get_drawn();
    void show_character(const Character &character);

    QComboBox *index_;
    ScribbleWidget *canvas_;
};

} // namespace character_display
