#pragma once

#include <vector>

#include "widgets/knob_widget.h"

// A dial for the speed of a motor, with the name of the direction below the needle.
class SpeedoMeter : public KnobWidget {
public:
    struct Scale {
        int maximum, step;
    };

    // scales: by ascending maximum. The first one that covers the velocity is shown.
    explicit SpeedoMeter(std::vector<Scale> scales, QString forward = {}, QString backward = {});

    void set_velocity(int velocity);     // negative for backward
    void set_minimum_radius(int pixels); // of the disc inside the scale

private:
    void show_scale(const Scale &scale);

    const std::vector<Scale> scales_;
    const QString forward_, backward_;
    const Scale *scale_ = nullptr; // the current one
    QSize room_;                   // needed by the largest scale
};
