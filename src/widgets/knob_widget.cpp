#include "widgets/knob_widget.h"

#include <algorithm>
#include <cmath>

#include <QEvent>
#include <QFontMetricsF>
#include <QPainter>
#include <QRadialGradient>
#include <QtMath>

#include "core/numbers.h"

namespace {

constexpr double NEEDLE_BASE_RADIUS = 7;
constexpr double KNOB_TO_SCALE = 4;
constexpr double KNOB_TO_BORDER = 1;
constexpr double LARGE_TICK = 9;
constexpr double SMALL_TICK = 5;
constexpr double TICK_TO_NUMBER = 4;
constexpr double NUMBER_TO_BORDER = 2;

const QColor BASE_COLOR(245, 245, 245);
const QColor BORDER_COLOR(190, 190, 190);

// Angles start at 12 o'clock and increase clockwise.
QPointF on_circle(double radius, double degrees) {
    const double radians = qDegreesToRadians(degrees);
    return {radius * std::sin(radians), -radius * std::cos(radians)};
}

void draw_centered(QPainter &painter, const QPointF &center, const QString &text) {
    painter.drawText(QRectF(center, QSizeF()), Qt::AlignCenter | Qt::TextDontClip, text);
}

} // namespace

KnobWidget::KnobWidget(QWidget *parent) : QWidget(parent) {
    update_size();
}

void KnobWidget::set_value(double value) {
    value_ = std::clamp(value, minimum_value_, maximum_value_);
    update();
}

void KnobWidget::set_range(double minimum, double maximum) {
    minimum_value_ = minimum;
    maximum_value_ = maximum == minimum ? minimum + 1 : maximum;
    set_value(value_);
    update_size();
}

void KnobWidget::set_total_angle(int degrees) {
    total_angle_ = std::clamp(degrees, 1, 360);
    update();
}

void KnobWidget::set_knob_style(Style style) {
    knob_style_ = style;
    update();
}

void KnobWidget::set_knob_radius(int pixels) {
    knob_radius_ = std::max(pixels, 1);
    update_size();
}

void KnobWidget::set_pressed(bool pressed) {
    pressed_ = pressed;
    update();
}

void KnobWidget::set_title_text(const QString &text) {
    title_text_ = text;
    update();
}

void KnobWidget::set_scale(double step_size, int step_divisions) {
    scale_step_size_ = std::max(step_size, 1e-6);
    scale_step_divisions_ = std::max(step_divisions, 1);
    update_size();
}

void KnobWidget::set_scale_visible(bool visible) {
    scale_visible_ = visible;
    update_size();
}

void KnobWidget::set_scale_arc_visible(bool visible) {
    scale_arc_visible_ = visible;
    update();
}

void KnobWidget::set_scale_text_visible(bool visible) {
    scale_text_visible_ = visible;
    update_size();
}

void KnobWidget::set_dynamic_resize_enabled(bool enabled) {
    dynamic_resize_ = enabled;
    update_size();
}

int KnobWidget::step_count() const {
    // 1e-9 makes up for rounding errors, which would cost the last tick with a step such as 0.1. More than 10,000 ticks
    // can't be told apart on any screen.
    return int(std::min((maximum_value_ - minimum_value_) / scale_step_size_ + 1e-9, 10'000.0));
}

QString KnobWidget::number_text(int step) const {
    const double number = std::round((minimum_value_ + step * scale_step_size_) * 1e6) / 1e6;
    return number == std::trunc(number) ? fixed(number, 0) : shortest(number);
}

double KnobWidget::angle(double value) const {
    return (value - minimum_value_) / (maximum_value_ - minimum_value_) * total_angle_ - total_angle_ / 2.0;
}

double KnobWidget::painted_radius() const {
    return dynamic_resize_ ? std::max(std::min(width(), height()) / 2.0 - extra_radius_, 1.0) : knob_radius_;
}

void KnobWidget::update_size() {
    number_radius_ = 0;
    if (scale_visible_ && scale_text_visible_) {
        const QFontMetricsF metrics(font());
        for (int step = 0; step <= step_count(); ++step) {
            const QSizeF size = metrics.boundingRect(number_text(step)).size();
            number_radius_ = std::max(number_radius_, std::hypot(size.width(), size.height()) / 2);
        }
    }
    extra_radius_ = scale_visible_ ? KNOB_TO_SCALE + LARGE_TICK + TICK_TO_NUMBER + 2 * number_radius_ + NUMBER_TO_BORDER
                                   : KNOB_TO_BORDER;

    const int side = int(std::ceil(2 * (knob_radius_ + extra_radius_)));
    setMinimumSize(side, side);
    const QSizePolicy::Policy policy = dynamic_resize_ ? QSizePolicy::Expanding : QSizePolicy::Minimum;
    setSizePolicy(policy, policy);
    update();
}

void KnobWidget::changeEvent(QEvent *event) {
    if (event->type() == QEvent::FontChange)
        update_size();
    QWidget::changeEvent(event);
}

void KnobWidget::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const QPointF center(width() / 2 + 0.5, height() / 2 + 0.5);
    painter.translate(center);

    const double radius = painted_radius();
    QColor scale_color = palette().color(QPalette::WindowText);
    if (knob_style_ == STYLE_NEEDLE) {
        scale_color = Qt::black; // the disc is white in every palette
        painter.setPen(Qt::NoPen);
        painter.setBrush(Qt::white);
        const double disc = std::min(center.x(), center.y()) - 1;
        painter.drawEllipse(QPointF(), disc, disc);
        paint_needle(painter, radius);
    } else {
        paint_knob(painter, radius);
    }

    painter.setPen(scale_color);
    painter.setBrush(Qt::NoBrush);
    if (scale_visible_)
        paint_scale(painter, radius);
    if (!title_text_.isEmpty())
        draw_centered(painter, {0, title_distance(radius)}, title_text_);
}

// The title is at the lower edge of the knob, or further down if it doesn't fit between the ends of the scale.
double KnobWidget::title_distance(double radius) const {
    const double room = -2 * on_circle(radius + KNOB_TO_SCALE, angle(minimum_value_)).x();
    const bool fits = QFontMetricsF(font()).horizontalAdvance(title_text_) + 2 * TICK_TO_NUMBER <= room;
    return !scale_visible_ || fits ? radius : radius + extra_radius_ - NUMBER_TO_BORDER - number_radius_;
}

void KnobWidget::paint_knob(QPainter &painter, double radius) const {
    painter.setPen(BORDER_COLOR);
    if (pressed_) {
        QRadialGradient glow(QPointF(), radius);
        glow.setColorAt(0, Qt::red);
        glow.setColorAt(0.85, BASE_COLOR);
        painter.setBrush(glow);
    } else {
        painter.setBrush(BASE_COLOR);
    }
    painter.drawEllipse(QPointF(), radius, radius);

    painter.setPen(QPen(Qt::black, 2));
    painter.drawLine(on_circle(0.4 * radius, angle(value_)), on_circle(0.8 * radius, angle(value_)));
}

void KnobWidget::paint_needle(QPainter &painter, double radius) const {
    const double degrees = angle(value_);
    const double half_width = 0.6 * NEEDLE_BASE_RADIUS;
    painter.setBrush(Qt::red);
    painter.drawPolygon(QPolygonF{
        {on_circle(half_width, degrees - 90), on_circle(radius, degrees), on_circle(half_width, degrees + 90)}});

    painter.setPen(BORDER_COLOR);
    painter.setBrush(BASE_COLOR);
    painter.drawEllipse(QPointF(), NEEDLE_BASE_RADIUS, NEEDLE_BASE_RADIUS);
}

void KnobWidget::paint_scale(QPainter &painter, double radius) const {
    const double inner = radius + KNOB_TO_SCALE;
    if (scale_arc_visible_) {
        // Qt's angles are in 1/16 of a degree, counterclockwise from 3 o'clock.
        painter.drawArc(QRectF(-inner, -inner, 2 * inner, 2 * inner), (90 * 2 - total_angle_) * 8, total_angle_ * 16);
    }

    const auto tick = [&](double value, double length) {
        const double degrees = angle(value);
        painter.drawLine(on_circle(inner, degrees), on_circle(inner + length, degrees));
    };
    for (int step = 0; step <= step_count(); ++step) {
        const double value = minimum_value_ + step * scale_step_size_;
        tick(value, LARGE_TICK);
        if (scale_text_visible_) {
            const double distance = inner + LARGE_TICK + TICK_TO_NUMBER + number_radius_;
            draw_centered(painter, on_circle(distance, angle(value)), number_text(step));
        }
        for (int part = 1; part < scale_step_divisions_; ++part) {
            const double between = value + scale_step_size_ * part / scale_step_divisions_;
            if (between <= maximum_value_)
                tick(between, SMALL_TICK);
        }
    }
}
