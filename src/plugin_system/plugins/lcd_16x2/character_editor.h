#pragma once

#include <array>
#include <functional>

#include <QComboBox>
#include <QPushButton>

#include "plugin_system/parts/question.h"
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
