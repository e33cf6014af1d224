#include "plugin_system/plugins/lcd_16x2/character_display.h"

#include "bindings/ks0066u.h"
#include "plugin_system/parts/filled_row.h"
#include "plugin_system/parts/question.h"
#include "widgets/fixed_size_label.h"
#include "widgets/number_choice.h"
#include "widgets/utilities.h"

namespace character_display {

namespace {

// A button whose text says what the next click does: "Cursor Off" while the cursor is shown.
class SwitchButton : public QPushButton {
public:
    SwitchButton(const QString &what, const QString &unread, bool assumed_on)
        : QPushButton(unread), what_(what), is_on_(assumed_on) {
        named(this, what);
        connect(this, &QPushButton::clicked, this, [this] { show_state(!is_on_); });
    }

    bool is_on() const { return is_on_; }
    void show_state(bool on) {
        is_on_ = on;
        setText(what_ + (on ? " Off" : " On"));
    }

private:
    const QString what_;
    bool is_on_;
};

std::string display_text(QString text, bool has_custom_characters) {
    constexpr int FIRST_CODE = 8;
    for (int i = 0; has_custom_characters && i < CUSTOM_CHARACTERS; ++i)
        text.replace(QString("\\%1").arg(i), QChar(FIRST_CODE + i));
    return unicode_to_ks0066u(text.toStdU32String());
}

void add_text_line(ControlRows &rows, const CharacterDisplay &display, bool has_custom_characters) {
    auto *line = choice_below(display.lines);
    auto *position = choice_below(display.columns);
    rows.add_control({"Line:", line});
    rows.add_control({"Position:", position});
    rows.center_controls();

    auto *text = new QLineEdit;
    text->setMaxLength(display.columns);
    auto *send = button("Send Text", [=, &tab = rows.tab, write_line = display.write_line] {
        tab.queue([write_line, line = line->currentIndex(), position = position->currentIndex(),
                   text = display_text(text->text(), has_custom_characters)] { write_line(line, position, text); });
    });
    add_text_row(rows, text, send);
    rows.add_control(button("Clear Display", rows.tab.queued(display.clear, OnFailure::count)));
}

void add_switches(ControlRows &rows, const CharacterDisplay &display) {
    PluginBase &tab = rows.tab;
    auto *backlight = new SwitchButton("Backlight", display.unread.value(0), true);
    auto *cursor = new SwitchButton("Cursor", display.unread.value(1), false);
    auto *blink = new SwitchButton("Blink", display.unread.value(2), false);
    add_filled_row(rows, {backlight, cursor, blink});

    // If a read is pending when the user clicks, its answer would be stale. Therefore, the state is read again.
    const auto light = std::make_shared<Question>(tab), cursors = std::make_shared<Question>(tab);
    const auto read_backlight = [=, read = display.backlight.read] {
        light->ask(read, [=](bool on) { backlight->show_state(on); });
    };
    QObject::connect(backlight, &QPushButton::clicked, &tab, [=, &tab, write = display.backlight.write] {
        tab.queue([write, on = backlight->is_on()] { write(on); });
        if (light->is_pending())
            read_backlight();
    });
    const auto read_cursor = [=, read = display.cursor.read] {
        cursors->ask(read, [=](const Cursor &present) {
            cursor->show_state(present.shown);
            blink->show_state(present.blinking);
        });
    };
    for (SwitchButton *button : {cursor, blink})
        QObject::connect(button, &QPushButton::clicked, &tab, [=, &tab, write = display.cursor.write] {
            tab.queue([write, state = Cursor{cursor->is_on(), blink->is_on()}] { write(state); });
            if (cursors->is_pending())
                read_cursor();
        });

    QObject::connect(&tab, &PluginBase::started, &rows, read_backlight);
    QObject::connect(&tab, &PluginBase::started, &rows, read_cursor);
}

void add_button_states(ControlRows &rows, const CharacterDisplay &display) {
    const auto text = [buttons = display.buttons](int button, const QString &state) {
        return QString("Button %1: %2").arg(button).arg(state) + (button + 1 < buttons ? "," : "");
    };
    QList<QLabel *> labels;
    rows.next_control_row();
    for (int i = 0; i < display.present_buttons; ++i) {
        labels += named(new FixedSizeLabel(text(i, "Released")), QString("Button %1").arg(i));
        rows.add_control(labels.back());
    }
    const auto show = [=](const QString &state) {
        return [=](int button) {
            if (button < labels.size())
                labels[button]->setText(text(button, state));
        };
    };
    rows.tab.on_callback(display.pressed, show("Pressed"));
    rows.tab.on_callback(display.released, show("Released"));
}

} // namespace

void add_display(ControlRows &rows, const CharacterDisplay &display) {
    const bool has_custom_characters = rows.tab.firmware_version() >= Version{2, 0, 1};
    rows.tab.layout()->setAlignment(&rows, Qt::AlignHCenter);
    add_text_line(rows, display, has_custom_characters);
    add_switches(rows, display);
    add_button_states(rows, display);
    if (has_custom_characters) {
        rows.add_row(make_line());
        rows.add_row(new CharacterEditor(rows.tab, display.characters));
    }
}

} // namespace character_display
