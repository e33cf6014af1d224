#pragma once

#include <functional>
#include <optional>
#include <vector>

#include <QColor>
#include <QString>

#include "widgets/plot_value.h"

class QAbstractButton;
class QTimer;
class QWidget;

using ValueFormatter = std::function<QString(PlotValue)>; // also takes functions with a double parameter

// Formats a value as a plain number with a unit: " ppm" gives "21 ppm".
ValueFormatter plain_text(const QString &unit = {});

struct CurveConfig {
    QString title; // may be empty
    QColor color;
    CurveValueWrapper *value_wrapper = nullptr; // null for a curve that is only filled by set_data()
    ValueFormatter value_formatter = plain_text();
};

// Adds a spin box below the plot, for the length of a moving average.
struct MovingAverageConfig {
    int min_length = 1;
    int max_length = 1000;
    std::function<void(int length)> callback; // may be empty
};

struct PlotOptions {
    enum Key { no_key, top_value, right_no_icon };
    enum Motion { jump, smooth }; // a full curve loses its oldest second at once, or one point at a time
    enum Start { left, right };   // anchor of a curve that doesn't fill the width yet

    // A button of the tab that clears this plot, too. Unset: the plot has its own, "Clear Graph". nullptr: no button.
    std::optional<QAbstractButton *> clear_button;
    bool x_scale_visible = true;
    bool y_scale_visible = true;
    bool curve_outer_border_visible = true;
    Motion curve_motion = jump;
    QColor canvas_color{245, 245, 245};
    QTimer *external_timer = nullptr; // replaces the plot's own timer; has to fire every update_interval
    Key key = top_value;
    std::vector<QWidget *> extra_key_widgets; // shown beside the legend
    double update_interval = 0.1;             // seconds, below 0.5
    Start curve_start = left;
    std::optional<MovingAverageConfig> moving_average_config;
    QString x_scale_title_text = "Time [s]";
    double x_diff = 20; // width of the x axis
    bool x_scale_skip_last_tick = true;
    double y_resolution = 0; // smallest meaningful step of a value, 0 if unknown; the y axis spans at least 20 of them
    bool y_scale_shrinkable = true;
};
