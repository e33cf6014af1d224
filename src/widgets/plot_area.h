#pragma once

#include <limits>
#include <span>
#include <vector>

#include <QPointer>
#include <QWidget>

#include "widgets/plot_curves.h"
#include "widgets/plot_scale.h"

// Paints the curves on their canvas.
class CurveArea : public QWidget {
public:
    CurveArea(const PlotCurves &curves, const std::vector<CurveConfig> &configs, const PlotOptions &options,
              QWidget *parent);

    double value_left() const { return value_left_; }
    bool set_value_left(double x); // x at the left edge; returns false if unchanged
    void set_y_range(double min, double max);
    void repaint_from(double x); // from the point at x to the right edge

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    double pixel_x(double x) const { return (x - value_left_) * width() / x_diff_; }
    double pixel_y(double y) const;

    const PlotCurves &curves_;
    std::vector<QColor> colors_;
    QColor canvas_color_;
    double x_diff_, value_left_ = 0, y_min_ = -1, y_max_ = 1;
};

// The painted part of a plot: the curves and their axes.
class Plot : public QWidget {
    Q_OBJECT

public:
    Plot(const QString &y_scale_title_text, const std::vector<CurveConfig> &configs, const PlotOptions &options,
         QWidget *parent);

    // New points are shown by the next refresh(), which repaints only the part that they affect.
    void add_point(size_t curve, double x, PlotValue y);
    void interrupt(size_t curve) { curves_.interrupt(curve); }
    void refresh();

    void set_data(size_t curve, std::span<const double> x, std::span<const double> y);
    void set_visible(size_t curve, bool visible);
    void clear();

    void set_x_scale(double step_size, int step_subdivision_count);
    void set_fixed_y_scale(const TickConfig &ticks);
    void add_y_scale_sibling(Plot *other); // makes the y scale at least as wide as the other's

    const PlotCurves &curves() const { return curves_; }
    const TickConfig &y_ticks() const { return y_scale_.ticks(); }
    QRect curve_rect() const { return curve_area_->geometry(); }
    int legend_offset() const; // space above a legend beside the plot, to align it with the y axis

    QSize sizeHint() const override { return {600, 300}; }
    QSize minimumSizeHint() const override; // as high as the y axis needs

signals:
    void total_width_changed(); // of the y scale

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void changeEvent(QEvent *event) override;

private:
    void set_y_ticks(const TickConfig &ticks);
    int space_above() const; // between the upper edge and the curves
    int space_below() const;
    void arrange();

    PlotCurves curves_;
    XScale x_scale_;
    YScale y_scale_;
    CurveArea *curve_area_;
    PlotOptions options_;
    int canvas_margin_;
    double changed_from_ = std::numeric_limits<double>::infinity(); // x at which the oldest unpainted line starts
    bool y_scale_fixed_ = false;
    int y_scale_own_width_ = 0, y_scale_width_ = 0; // without and with the padding that aligns it with its siblings
    std::vector<QPointer<Plot>> y_scale_siblings_;
};
