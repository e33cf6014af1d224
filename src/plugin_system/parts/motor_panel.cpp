#include "plugin_system/parts/motor_panel.h"

MotorPanel::MotorPanel(PluginBase &tab, QWidget *dials)
    : tab(tab),
      above_sliders(new QVBoxLayout),
      below_sliders(new QVBoxLayout),
      above_dial(new QFormLayout),
      below_dial(new QFormLayout),
      columns_(new QHBoxLayout(this)),
      sliders_(new QHBoxLayout),
      values_and_dial_(new QVBoxLayout),
      right_(new QVBoxLayout) {
    (new QVBoxLayout(&tab))->addWidget(this);

    auto *left = new QVBoxLayout;
    left->addLayout(above_sliders);
    left->addLayout(sliders_, 1);
    left->addLayout(below_sliders);
    values_and_dial_->addLayout(above_dial);
    values_and_dial_->addWidget(dials, 1);
    right_->addLayout(values_and_dial_, 1);
    right_->addLayout(below_dial);

    columns_->setContentsMargins(0, 0, 0, 0);
    columns_->addLayout(left, 1);
    columns_->addSpacing(12);
    columns_->addLayout(right_, 1);
}

SliderSpinColumn *MotorPanel::add_slider(const QString &title, const SliderSpinOptions &options) {
    auto *slider = new SliderSpinColumn(title, options);
    slider->slider()->setMinimumHeight(80); // otherwise the widgets below would take its place in a low window
    sliders_->addWidget(slider);
    return slider;
}

void SpeedPanel::add_pages(QWidget *pages) {
    dial->set_minimum_radius(30);
    values_and_dial_->setDirection(QBoxLayout::LeftToRight);
    right_->addWidget(pages);
    columns_->setStretch(0, 0); // the pages need the width
}
