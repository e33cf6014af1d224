#include "motor_panel.h"

MotorPanel::MotorPanel(PluginBase &tab, SpeedoMeter *dial)
    : tab(tab),
      dial(dial),
      above_sliders(new QVBoxLayout),
      below_sliders(new QVBoxLayout),
      above_dial(new QFormLayout),
      below_dial(new QFormLayout),
      sliders_(new QHBoxLayout) {
    (new QVBoxLayout(&tab))->addWidget(this);

    auto *left = new QVBoxLayout;
    left->addLayout(above_sliders);
    left->addLayout(sliders_, 1);
    left->addLayout(below_sliders);
    auto *right = new QVBoxLayout;
    right->addLayout(above_dial);
    right->addWidget(dial, 1);
    right->addLayout(below_dial);

    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(20);
    layout->addLayout(left, 1);
    layout->addLayout(right, 1);
}

SliderSpinColumn *MotorPanel::add_slider(const QString &title, const SliderSpinOptions &options) {
    auto *slider = new SliderSpinColumn(title, options);
    sliders_->addWidget(slider);
    return slider;
}
