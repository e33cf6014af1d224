#include "motor_panel.h"

MotorPanel::MotorPanel(PluginBase &tab, SpeedoMeter *dial)
    : tab(tab),
      dial(dial),
      above_sliders(new QVBoxLayout),
      below_sliders(new QVBoxLayout),
      above_dial(new QFormLayout),
      below_dial(new QFormLayout),
      sliders_(new QHBoxLayout),
      values_and_dial_(new QVBoxLayout),
      right_(new QVBoxLayout) {
    (new QVBoxLayout(&tab))->addWidget(this);

    auto *left = new QVBoxLayout;
    left->addLayout(above_sliders);
    left->addLayout(sliders_, 1);
    left->addLayout(below_sliders);
    values_and_dial_->addLayout(above_dial);
    values_and_dial_->addWidget(dial, 1);
    right_->addLayout(values_and_dial_, 1);
    right_->addLayout(below_dial);

    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addLayout(left, 1);
    layout->addSpacing(12);
    layout->addLayout(right_, 1);
}

void MotorPanel::add_pages(QWidget *pages) {
    values_and_dial_->setDirection(QBoxLayout::LeftToRight);
    right_->addWidget(pages);
}

SliderSpinColumn *MotorPanel::add_slider(const QString &title, const SliderSpinOptions &options) {
    auto *slider = new SliderSpinColumn(title, options);
    sliders_->addWidget(slider);
    return slider;
}
