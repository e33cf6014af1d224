#pragma once

#include <QWidget>

#include "widgets/controls.h"
#include "widgets/slider_spin_syncer.h"

struct SliderSpinOptions {
    int minimum = 0;
    int maximum = 100;
    int initial = 0;
    int step = 1;       // of the spin box
    int page_step = 10; // of the slider
    bool arrows = true; // on the spin box
    SliderSpinSyncer::Follow follow = SliderSpinSyncer::Follow::editing_finished;
};

// A slider and a spin box for the same number. Base class of SliderSpinColumn and SliderSpinRow.
class SliderSpin : public QWidget {
    Q_OBJECT

public:
    int value() const { return spin_->value(); }
    void set_range(int minimum, int maximum); // also clamps the value, which is reported as a change

    QSlider *slider() const { return slider_; }
    QSpinBox *spin() const { return spin_; }

    void set_label(const QString &text); // names the parts by its first line: slider_velocity, spin_velocity

signals:
    void value_changed(int value); // once for each edit

protected:
    SliderSpin(Qt::Orientation orientation, const SliderSpinOptions &options, QWidget *parent);

private:
    QSlider *slider_;
    QSpinBox *spin_;
};

void fill(SliderSpin *control, qint64 value); // ignored while the user is typing

// A vertical slider between a centred title and the spin box. Several of them can stand side by side:
//
//     auto *velocity = new SliderSpinColumn("Velocity", {.minimum = -32767, .maximum = 32767, .step = 1000});
//     connect(velocity, &SliderSpin::value_changed, this,
//             queued([device](int value) { device.set_velocity(value); }, OnFailure::ignore));
class SliderSpinColumn : public SliderSpin {
    Q_OBJECT

public:
    SliderSpinColumn(const QString &title, const SliderSpinOptions &options, QWidget *parent = nullptr);
};

// A horizontal slider, for a row of a form: add_row(form, "Volume:", new SliderSpinRow({.maximum = 10})).
class SliderSpinRow : public SliderSpin {
    Q_OBJECT

public:
    explicit SliderSpinRow(const SliderSpinOptions &options, QWidget *parent = nullptr);
};
