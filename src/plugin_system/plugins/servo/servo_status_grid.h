#pragma once

#include <vector>

#include <QGridLayout>

#include "plugin_system/plugins/servo/color_bar.h"
#include "widgets/fixed_size_label.h"
#include "widgets/knob_widget.h"

namespace servo {

class PositionKnob : public KnobWidget {
public:
    PositionKnob();

    void set_degrees(int minimum, int maximum); // limits of the scale, in °/100
};

// Shows the state of the servo outputs, one per row.
class ServoStatusGrid : public QWidget {
public:
    ServoStatusGrid();

    void add_outputs(int count, const QString &last_column);

    int count() const { return int(rows_.size()); }
    PositionKnob *knob(int output) const { return rows_[size_t(output)].position; }
    void show_enabled(int output, bool enabled);
    // The position is in °/100. The velocity and the level, which the last column shows, are in percent.
    void show_values(int output, int position, int velocity, int level);

private:
    struct Row {
        QLabel *enabled;
        PositionKnob *position;
        ColorBar *velocity, *level;
    };

    QGridLayout *const layout_;
    std::vector<Row> rows_;
};

} // namespace servo
