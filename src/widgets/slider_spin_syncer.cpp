#include "widgets/slider_spin_syncer.h"

#include <utility>

#include <QLineEdit>
#include <QScopedValueRollback>
#include <QSlider>
#include <QSpinBox>

#include "widgets/controls.h"

SliderSpinSyncer::SliderSpinSyncer(QSlider *slider, QSpinBox *spin, std::function<void(int)> changed_callback,
                                   Follow follow)
    : QObject(slider),
      slider_(slider),
      spin_(spin),
      changed_callback_(std::move(changed_callback)),
      last_spin_value_(spin->value()) {
    connect(slider, &QSlider::valueChanged, this, [this](int value) {
        if (syncing_)
            return;
        show_in(spin_, value);
        report(value);
    });
    // Keeps the spin box in sync while the slider is dragged, even if its tracking is off.
    connect(slider, &QSlider::sliderMoved, this, [this](int position) { show_in(spin_, position); });

    if (follow == Follow::value_changed) {
        connect(spin, qOverload<int>(&QSpinBox::valueChanged), this, [this](int value) {
            const bool changed = std::exchange(last_spin_value_, value) != value; // Enter emits the signal again
            if (syncing_ || (!changed && slider_->value() == value))
                return;
            show_in(slider_, value);
            report(value);
        });
        return;
    }
    connect(spin, &QSpinBox::editingFinished, this, [this] {
        unchanged_ = slider_->value() == spin_->value();
        slider_->setValue(spin_->value());
    });
    // Leaving the field unchanged isn't an edit, but Enter, which emits editingFinished() first, sends the value again.
    connect(spin->findChild<QLineEdit *>(), &QLineEdit::returnPressed, this, [this] {
        if (unchanged_)
            report(spin_->value());
    });
}

void SliderSpinSyncer::set_value(int value) {
    fill(slider_, value);
    fill(spin_, value);
    last_spin_value_ = spin_->value();
}

template <class Control> void SliderSpinSyncer::show_in(Control *control, int value) {
    const QScopedValueRollback syncing(syncing_, true);
    control->setValue(value);
}

void SliderSpinSyncer::report(int value) const {
    if (changed_callback_)
        changed_callback_(value);
}
