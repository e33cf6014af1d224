#include "widgets/slider_spin_syncer.h"

#include <QSlider>
#include <QSpinBox>

#include "widgets/controls.h"

SliderSpinSyncer::SliderSpinSyncer(QSlider *slider, QSpinBox *spin, std::function<void(int)> changed_callback,
                                   Follow follow)
    : QObject(slider), slider_(slider), spin_(spin), changed_callback_(std::move(changed_callback)) {
    connect(slider, &QSlider::valueChanged, this, [this](int value) {
        spin_->setValue(value);
        report(value);
    });
    connect(slider, &QSlider::sliderMoved, spin, &QSpinBox::setValue); // also while the slider's tracking is off

    const auto spin_changed = [this] {
        const int value = spin_->value();
        slider_->setValue(value);
        report(value);
    };
    if (follow == Follow::value_changed)
        connect(spin, qOverload<int>(&QSpinBox::valueChanged), this, spin_changed);
    else
        connect(spin, &QSpinBox::editingFinished, this, spin_changed);
}

void SliderSpinSyncer::set_value(int value) {
    fill(slider_, value, Echo::silent);
    fill(spin_, value, Echo::silent);
}

void SliderSpinSyncer::report(int value) const {
    if (changed_callback_)
        changed_callback_(value);
}
