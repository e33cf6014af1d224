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
    bool arrows = true; // beside the spin box
    SliderSpinSyncer::Follow follow = SliderSpinSyncer::Follow::editing_finished;
};

// One number, set with a slider or with the spin box beside it. Use SliderSpinColumn or SliderSpinRow.
class SliderSpin : public QWidget {
    Q_OBJECT

public:
    int value() const { return spin_->value(); }
    void set_range(int minimum, int maximum); // a value outside moves to the nearest limit, which is a change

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

void fill(SliderSpin *control, qint64 value, Echo echo); // unless the user is typing there

// Upright, below a centred title. Several of them stand side by side:
//
//     auto *velocity = new SliderSpinColumn("Velocity", {.minimum = -32767, .maximum = 32767, .step = 1000});
//     connect(velocity, &SliderSpin::value_changed, this,
//             queued([device](int value) { device.set_velocity(value); }, OnFailure::ignore));
class SliderSpinColumn : public SliderSpin {
    Q_OBJECT

public:
    SliderSpinColumn(const QString &title, const SliderSpinOptions &options, QWidget *parent = nullptr);
};

// Lying, for a row of a form: add_row(form, "Volume:", new SliderSpinRow({.maximum = 10})).
class SliderSpinRow : public SliderSpin {
    Q_OBJECT

public:
    explicit SliderSpinRow(const SliderSpinOptions &options, QWidget *parent = nullptr);
};
