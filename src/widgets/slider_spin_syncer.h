#pragma once

#include <functional>

#include <QObject>

class QSlider;
class QSpinBox;

// Keeps a slider and a spin box in sync, and reports each change once, whichever of them the user has changed. Owned by
// the slider.
class SliderSpinSyncer : public QObject {
    Q_OBJECT

public:
    // When the slider follows the spin box: when the user has finished typing, or at every digit and step.
    enum class Follow { editing_finished, value_changed };

    SliderSpinSyncer(QSlider *slider, QSpinBox *spin, std::function<void(int)> changed_callback = {},
                     Follow follow = Follow::editing_finished);

    void set_value(int value); // doesn't call the callback

private:
    template <class Control> void show_in(Control *control, int value);
    void report(int value) const;

    QSlider *slider_;
    QSpinBox *spin_;
    std::function<void(int)> changed_callback_;
    int last_spin_value_;
    bool syncing_ = false;
    bool unchanged_ = false; // the last edit has left the value as it was
};
