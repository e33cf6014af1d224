#include "plugin_system/plugins/stepper/stepper_drive_panel.h"

#include <climits>

StepperDrivePanel::StepperDrivePanel(PluginBase &tab)
    : SpeedPanel(tab, new SpeedoMeter({{5000, 500}, {65535, 10000}})),
      below_commands(new QFormLayout),
      message_(new OnceMessage(this)) {}

void StepperDrivePanel::add_move(const QString &title, const std::function<void(int steps)> &start) {
    auto *steps = number(-INT_MAX, INT_MAX, 0);
    steps->setSingleStep(1000);
    steps->setButtonSymbols(QSpinBox::PlusMinus);
    auto *go = named(new QToolButton, title);
    go->setText("Go");
    go->setAccessibleName(title + " Go");
    connect(go, &QToolButton::clicked, this, [=, this] {
        tab.queue([start, steps = steps->value()] { start(steps); }, [this] { set_move(TO_POSITION); },
                  OnFailure::ignore);
    });
    go_.push_back(go);

    auto *row = new QHBoxLayout;
    row->addWidget(named(steps, title), 1);
    row->addWidget(go);
    auto *label = new QLabel(title);
    label->setBuddy(steps);
    below_commands->addRow(label, row);
}

void StepperDrivePanel::set_enabled(bool enabled) {
    if (std::exchange(enabled_, enabled) != enabled)
        set_move(NONE);
}

void StepperDrivePanel::set_move(Move move) {
    // Lets keyboard users stop the move at once. Qt would focus the next button, which does something else.
    if (move == TO_POSITION && std::ranges::any_of(go_, &QWidget::hasFocus))
        brakes_.front()->setFocus();
    const auto enable = [this](const std::vector<QWidget *> &buttons, bool possible) {
        for (QWidget *button : buttons)
            button->setEnabled(enabled_ && possible);
    };
    enable(brakes_, true);
    enable(directions_, move != TO_POSITION);
    enable(go_, move == NONE);
}
