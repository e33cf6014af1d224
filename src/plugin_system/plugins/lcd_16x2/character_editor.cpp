#include "plugin_system/plugins/lcd_16x2/character_editor.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>

#include "widgets/controls.h"
#include "widgets/number_choice.h"
#include "widgets/pixels.h"

namespace character_display {

constexpr size_t COLUMNS = 5, ROWS = 8;

static uint8_t bit_of(size_t pixel) {
    return uint8_t(1 << (COLUMNS - 1 - pixel % COLUMNS));
}

CharacterEditor::CharacterEditor(PluginBase &tab, const CustomCharacters &characters)
    : tab_(tab),
      characters_(characters),
      index_(choice_below(CUSTOM_CHARACTERS)),
      canvas_(new ScribbleWidget(COLUMNS, ROWS, 25, Qt::white, Qt::blue)),
      save_(named(new QPushButton("Save Character"))),
      character_(tab) {
    connect(index_, qOverload<int>(&QComboBox::currentIndexChanged), this, &CharacterEditor::read);
    connect(&tab, &PluginBase::started, this, [this] {
        if (!known_)
            read();
    });
    connect(save_, &QPushButton::clicked, this, [this] {
        tab_.queue([write = characters_.write, index = index_->currentIndex(), character = get_drawn()] {
            write(index, character);
        });
    });
    read();

    auto *form = new QFormLayout;
    add_row(form, "Index:", index_);
    auto *show_all = named(new QPushButton("Show all Custom Characters on LCD"));
    connect(show_all, &QPushButton::clicked, this, tab.queued(characters.show_all, OnFailure::count));
    auto *help = new QLabel(R"(Use "\0, \1, ..., \7" in text field to show custom characters.)");
    help->setWordWrap(true);

    auto *controls = new QVBoxLayout;
    controls->addLayout(form);
    controls->addWidget(save_);
    controls->addWidget(show_all);
    controls->addWidget(help);
    controls->addStretch();
    auto *columns = new QHBoxLayout(this);
    columns->setContentsMargins(0, 0, 0, 0);
    columns->addWidget(new QLabel("Custom Character:"));
    columns->addWidget(canvas_);
    columns->addLayout(controls, 1);
}

void CharacterEditor::read() {
    set_known(false);
    canvas_->clear_image();
    character_.ask([read = characters_.read, index = index_->currentIndex()] { return read(index); },
                   [this](const Character &character) {
                       show_character(character);
                       set_known(true);
                   });
}

// Until the character has been read, nothing can be drawn or saved.
void CharacterEditor::set_known(bool known) {
    known_ = known;
    canvas_->setEnabled(known);
    save_->setEnabled(known);
}

Character CharacterEditor::get_drawn() {
    const std::vector<bool> pixels = find_pixels(canvas_->image(), canvas_->foreground_color());
    Character character{};
    for (size_t i = 0; i < pixels.size(); ++i) {
        if (pixels[i])
            character[i / COLUMNS] |= bit_of(i);
    }
    return character;
}

void CharacterEditor::show_character(const Character &character) {
    std::vector<bool> pixels(COLUMNS * ROWS);
    for (size_t i = 0; i < pixels.size(); ++i)
        pixels[i] = character[i / COLUMNS] & bit_of(i);
    paint_pixels(canvas_->image(), pixels, canvas_->foreground_color(), canvas_->background_color());
    canvas_->update();
}

} // namespace character_display
