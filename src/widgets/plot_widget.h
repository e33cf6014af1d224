#pragma once

#include <optional>
#include <span>
#include <vector>

#include <QWidget>

#include "widgets/plot_options.h"

class Plot;
class QBoxLayout;
class QSpinBox;
class QTimer;

// Plots values over time, with a legend that shows the newest ones. Nearly every device tab has one. A tab passes
// values to the curves' wrappers, and runs the plot while the tab is shown:
//
//     new PlotWidget("CO2 Concentration [ppm]", {{"CO2 Concentration", Qt::red, &co2_, plain_text(" ppm")}},
//                    {.y_resolution = 1});
//
// The wrappers must exist as long as the plot. Curves without a wrapper show fixed data, see set_data().
class PlotWidget : public QWidget {
public:
    PlotWidget(const QString &y_scale_title_text, std::vector<CurveConfig> curve_configs,
               const PlotOptions &options = {}, QWidget *parent = nullptr);

    // A new plot is stopped. Values that arrive while it is stopped aren't plotted, which leaves a gap.
    bool stop() const { return stop_; }
    void set_stop(bool stop);

    void set_data(size_t curve, std::span<const double> x, std::span<const double> y);
    void clear_clicked(); // empties all curves

    void set_x_scale(double step_size, int step_subdivision_count);
    void set_fixed_y_scale(double value_min, double value_max, double step_size, int step_subdivision_count);
    void add_y_scale_sibling(PlotWidget *other); // aligns the curves' left edge with the other plot's

    void set_moving_average_value(int length); // without calling the callback
    int get_moving_average_value() const;
    QSpinBox *moving_average_edit() const { return moving_average_; }

    QWidget *get_key_item(size_t curve) const; // the curve's entry in the legend

    // Plots the values that the wrappers have gathered. Called by the timer every update_interval.
    void sample(CurveValueWrapper::Clock::time_point now = CurveValueWrapper::Clock::now());

    Plot *plot() const { return plot_; }

    QSize minimumSizeHint() const override; // large enough for all texts in any font

protected:
    void showEvent(QShowEvent *event) override;

private:
    struct Newest {
        double time;
        PlotValue value;
    };

    void add_key_items(QBoxLayout *layout, const QString &plot_title);
    void add_moving_average(QBoxLayout *layout, const MovingAverageConfig &config, const QString &plot_title);
    void show_in_key(size_t curve, PlotValue value);

    std::vector<CurveConfig> configs_;
    PlotOptions::Key key_;
    double update_interval_;
    Plot *plot_;
    std::vector<QWidget *> key_items_;
    QSpinBox *moving_average_ = nullptr;
    QTimer *own_timer_ = nullptr; // null if external_timer is used
    bool stop_ = true;
    qint64 ticks_ = 0; // the plot's clock, in update intervals
    std::vector<std::optional<Newest>> newest_;
};
