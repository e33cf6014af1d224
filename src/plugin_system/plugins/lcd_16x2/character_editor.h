#pragma once

#include <array>
#include <functional>

#include <QComboBox>
#include <QPushButton>

#include "plugin_system/parts/question.h"
#include "widgets/scribble_widget.h"

namespace character_display {

constexpr int CUSTOM_CHARACTERS = 8;

// One byte per row of pixels. The lowest bit is the rightmost pixel.
using Character = std::array<uint8_t, 8>;

// Access to the custom characters that a display stores. The functions may block.
struct CustomCharacters {
    std::function<Character(int index)> read;
    std::function<void(int index, const Character &character)> write;
    std::function<void()> show_all;
};

// Lets the user draw custom characters.
class CharacterEditor : public QWidget {
public:
    CharacterEditor(PluginBase &tab, const CustomCharacters &characters);

private:
    void read();
    void set_known(bool known);
    Character get_drawn();
    void show_character(const Character &character);

    PluginBase &tab_;
    const CustomCharacters characters_;
    QComboBox *const index_;
    ScribbleWidget *const canvas_;
    QPushButton *const save_;
    bool known_ = false;
    Question character_;
};

} // namespace character_display
