#pragma once

#include <algorithm>

#include "widgets/color_frame.h"

// Shows an illuminance as a shade of grey, from black (0) to white (maximum or more).
class BrightnessSwatch : public ColorFrame {
public:
    BrightnessSwatch() : ColorFrame(25, 25, QColor(128, 128, 128)) {}

    void set_illuminance(qint64 value, qint64 maximum) {
        const int grey = int(std::clamp<qint64>(value * 255 / maximum, 0, 255));
        set_color(QColor(grey, grey, grey));
    }
};
