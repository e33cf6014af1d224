#pragma once

#include <QString>
#include <QWidget>

// A round dial that shows a value: a knob or needle inside an optional scale of ticks and numbers. Takes no input.
class KnobWidget : public QWidget {
    Q_OBJECT

public:
    enum Style { STYLE_ROUND = 1, STYLE_NEEDLE = 2 };

    explicit KnobWidget(QWidget *parent = nullptr);

    void set_value(double value); // clamped to the range
    double get_value() const { return value_; }

    void set_range(double minimum, double maximum);
    void set_total_angle(int degrees); // sweep of the dial, centred on 12 o'clock
    void set_knob_style(Style style);
    void set_knob_radius(int pixels);
    void set_pressed(bool pressed);
    void set_title_text(const QString &text); // at the lower edge of the knob; empty for none

    void set_scale(double step_size, int step_divisions); // distance between numbered ticks, and its subdivisions
    void set_scale_visible(bool visible);
    void set_scale_arc_visible(bool visible);
    void set_scale_text_visible(bool visible);

    void set_dynamic_resize_enabled(bool enabled); // the knob grows with the widget

    QSize sizeHint() const override { return minimumSize(); }

protected:
    void paintEvent(QPaintEvent *event) override;
    void changeEvent(QEvent *event) override;

private:
    int step_count() const;
    QString number_text(int step) const;
    double angle(double value) const;
    double painted_radius() const;
    double title_distance(double radius) const; // from the centre
    void update_size();
    void paint_knob(QPainter &painter, double radius) const;
    void paint_needle(QPainter &painter, double radius) const;
    void paint_scale(QPainter &painter, double radius) const;

    double minimum_value_ = -100;
    double maximum_value_ = 100;
    double value_ = 100;
    int total_angle_ = 200;
    Style knob_style_ = STYLE_ROUND;
    int knob_radius_ = 20;
    bool pressed_ = false;
    QString title_text_;
    bool scale_visible_ = true;
    bool scale_arc_visible_ = true;
    bool scale_text_visible_ = true;
    double scale_step_size_ = 10;
    int scale_step_divisions_ = 2;
    bool dynamic_resize_ = false;

    double number_radius_ = 0; // of a circle around the largest number
    double extra_radius_ = 0;  // space for the scale around the knob
};
