#include "plugin_system/plugins/dual_button/dual_button_panel.h"

#include <QHBoxLayout>
#include <QPushButton>

#include "widgets/controls.h"
#include "widgets/fixed_size_label.h"

DualButtonPanel::DualButtonPanel(const QString &title_l, const QString &title_r, Leds *leds) : leds(leds) {
    auto *columns = new QHBoxLayout;
    columns->addStretch();
    for (size_t i = 0; i < sides_.size(); ++i) {
        Side &side = sides_[i];
        auto *group = new QGroupBox(i == 0 ? title_l : title_r);
        side.status = add_row(group, "Status:", new FixedSizeLabel);
        const auto add_button = [&](const QString &text, LedState state) {
            auto *button = named(new QPushButton(text));
            form_layout(group)->addRow(button);
            QObject::connect(button, &QPushButton::clicked, leds,
                             [leds, i, state] { leds->edit([=](auto &states) { states[i] = state; }); });
            return button;
        };
        side.led_on = add_button("LED On", ON);
        side.led_off = add_button("LED Off", OFF);
        side.auto_toggle = add_button("Auto Toggle", AUTO_TOGGLE_OFF);
        side.update();
        leds->follow([&side, i](const auto &states) {
            side.led_state = states[i];
            side.update();
        });
        columns->addWidget(group);
    }
    columns->addStretch();

    auto *rows = new QVBoxLayout(this);
    rows->addStretch();
    rows->addLayout(columns);
    rows->addStretch();
}

void DualButtonPanel::show_button_states(int button_l, int button_r) {
    sides_[0].button_state = button_l;
    sides_[1].button_state = button_r;
    for (const Side &side : sides_)
        side.update();
}

void DualButtonPanel::Side::update() const {
    const bool lit = led_state == ON || led_state == AUTO_TOGGLE_ON;
    status->setText(QString(button_state == RELEASED ? "Released" : "Pressed") + (lit ? ", LED On" : ", LED Off"));
    // A click writes the states of both LEDs, so these must be known.
    led_on->setEnabled(led_state && led_state != ON);
    led_off->setEnabled(led_state && led_state != OFF);
    auto_toggle->setEnabled(led_state == ON || led_state == OFF);
}
