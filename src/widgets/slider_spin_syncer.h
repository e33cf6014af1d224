#pragma once

#include <functional>

#include <QObject>

class QSlider;
class QSpinBox;

// Keeps a slider and a spin box on one value and reports what the user sets with either. It belongs to the slider.
class SliderSpinSyncer : public QObject {
    Q_OBJECT

public:
    enum class Follow { editing_finished, value_changed }; // of the spin box

    SliderSpinSyncer(QSlider *slider, QSpinBox *spin, std::function<void(int)> changed_callback = {},
                     Follow follow = Follow::editing_finished);

    void set_value(int value); // reports nothing

private:
    void report(int value) const;

    QSlider *slider_;
    QSpinBox *spin_;
    std::function<void(int)> changed_callback_;
};
