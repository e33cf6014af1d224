#pragma once

#include <vector>

#include "widgets/knob_widget.h"

// A needle that shows how fast a motor turns, above the name of the direction.
class SpeedoMeter : public KnobWidget {
public:
    struct Scale {
        int maximum, step;
    };

    // Of several scales the shortest that suffices is shown.
    explicit SpeedoMeter(std::vector<Scale> scales, QString forward = {}, QString backward = {});

    void set_velocity(int velocity);     // negative for backward
    void set_minimum_radius(int pixels); // of the disc within the scale

private:
    void show_scale(const Scale &scale);

    const std::vector<Scale> scales_;
    const QString forward_, backward_;
    const Scale *scale_ = nullptr; // that is shown
    QSize room_;                   // that the largest scale needs
};
