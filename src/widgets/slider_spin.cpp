#include "widgets/slider_spin.h"

#include <QBoxLayout>
#include <QLabel>
#include <QSignalBlocker>

#include "widgets/typing.h"

SliderSpin::SliderSpin(Qt::Orientation orientation, const SliderSpinOptions &options, QWidget *parent)
    : QWidget(parent), slider_(new QSlider(orientation)), spin_(new QSpinBox) {
    slider_->setRange(options.minimum, options.maximum);
    slider_->setPageStep(options.page_step);
    slider_->setValue(options.initial);
    spin_->setRange(options.minimum, options.maximum);
    spin_->setSingleStep(options.step);
    spin_->setValue(options.initial);
    if (!options.arrows)
        spin_->setButtonSymbols(QSpinBox::NoButtons);
    new SliderSpinSyncer(slider_, spin_, [this](int value) { emit value_changed(value); }, options.follow);
    follow_typing(spin_);
    setFocusProxy(spin_);
}

void SliderSpin::set_range(int minimum, int maximum) {
    {
        const QSignalBlocker silence(spin_); // the slider reports the change for both
        spin_->setRange(minimum, maximum);
    }
    slider_->setRange(minimum, maximum);
}

void SliderSpin::set_label(const QString &text) {
    const QStringList lines = QString(text).replace("<br>", "\n").split('\n');
    named(slider_, lines.first())->setAccessibleName(lines.join(' '));
    named(spin_, lines.first())->setAccessibleName(lines.join(' '));
}

void fill(SliderSpin *control, qint64 value) {
    if (is_typed(control->spin()))
        return;
    fill(control->spin(), value);
    fill(control->slider(), value);
}

SliderSpinColumn::SliderSpinColumn(const QString &title, const SliderSpinOptions &options, QWidget *parent)
    : SliderSpin(Qt::Vertical, options, parent) {
    auto *label = new QLabel(title);
    label->setAlignment(Qt::AlignCenter);
    label->setBuddy(spin());
    set_label(title);

    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(label);
    layout->addWidget(slider(), 1, Qt::AlignHCenter);
    layout->addWidget(spin());
}

SliderSpinRow::SliderSpinRow(const SliderSpinOptions &options, QWidget *parent)
    : SliderSpin(Qt::Horizontal, options, parent) {
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(slider(), 1);
    layout->addWidget(spin());
}
