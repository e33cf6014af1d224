#pragma once

#include <QFont>
#include <QPainter>
#include <QString>

#include "widgets/plot_curves.h"

// Ticks of an axis: a major tick with a number at every step, and minor ticks between them.
struct TickConfig {
    double value_min, value_max, step_size;
    int step_subdivision_count;
    bool operator==(const TickConfig &) const = default;
};

// Returns a range with round limits that contains the values in four to nine steps, or fewer for small integer ranges.
TickConfig find_y_ticks(PlotCurves::Range values, double resolution, bool integers);

// Common parts of both axes: fonts, tick lengths and number formatting.
class Scale {
public:
    explicit Scale(const QString &title) : title_text_(title) {}
    void set_font(const QFont &font); // of the numbers; the title is larger and bold
    int tick_label_height() const;

protected:
    static constexpr int AXIS_LINE_THICKNESS = 1;
    static constexpr int TICK_MARK_SIZE_SMALL = 5, TICK_MARK_SIZE_MEDIUM = 7, TICK_MARK_SIZE_LARGE = 9;

    static int tick_mark_size(int position, int subdivision_count);
    static QString tick_text(double value, double step_size);
    int half_digit_width() const;
    int title_height(int wrapping_width) const;

    QString title_text_;
    QFont tick_font_, title_font_;
};

class XScale : public Scale {
public:
    explicit XScale(const PlotOptions &options);
    void set_steps(double step_size, int step_subdivision_count);
    int total_height() const;

    // The axis starts at the painter's origin and is as wide as the curves.
    void paint(QPainter &painter, int width, double value_min) const;

private:
    double step_size_ = 5;
    int step_subdivision_count_ = 5;
    double value_diff_;
    bool skip_last_tick_, first_label_centered_;
};

class YScale : public Scale {
public:
    using Scale::Scale;
    void set_ticks(const TickConfig &ticks) { ticks_ = ticks; }
    const TickConfig &ticks() const { return ticks_; }
    int minimum_height() const;        // for nine numbers, and for the title's longest word
    int total_width(int height) const; // the title is wrapped to the height

    // The upper left corner is at the painter's origin. height is that of the curves.
    void paint(QPainter &painter, int width, int height) const;

private:
    int step_count() const;
    QString label(int step) const;

    TickConfig ticks_{-1, 1, 1, 5};
};
