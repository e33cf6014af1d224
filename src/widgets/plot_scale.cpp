#include "widgets/plot_scale.h"

#include <algorithm>
#include <cmath>

#include <QFontMetrics>

#include "core/numbers.h"

namespace {

constexpr double EPSILON = 1e-6;
constexpr int X_LABEL_TO_TITLE = 4, Y_TICK_TO_LABEL = 3, Y_LABEL_TO_TITLE = 7, TITLE_TO_BORDER = 2;

// Makes lines one device pixel wide at any screen scaling. Keeps the colour, which is that of the widget's text.
void use_hairlines(QPainter &painter) {
    painter.setPen(QPen(painter.pen().color(), 0));
}

} // namespace

TickConfig find_y_ticks(PlotCurves::Range values, double resolution, bool integers) {
    const double center = (values.min + values.max) / 2;
    const auto span_at_least = [&](double span) {
        if (values.max - values.min < span)
            values = {center - span / 2, center + span / 2};
    };
    if (resolution > 0)
        span_at_least(20 * resolution);
    else if (values.max - values.min < EPSILON)
        span_at_least(1);
    span_at_least(std::abs(center) * 1e-12); // smaller steps would be lost to rounding errors

    const double span = values.max - values.min;
    const double power = std::pow(10, std::floor(std::log10(span)));
    const double smallest = integers ? 1 : EPSILON;
    double step = power;
    int subdivisions = 5;
    if (span > 8 * power) {
        step = 2 * power;
        subdivisions = 4;
    } else if (span < 4 * power && power / 2 >= smallest) {
        step = power / 2;
        if (span <= 1.6 * power && power / 5 >= smallest) {
            step = power / 5;
            subdivisions = 4;
        }
    }
    return {std::floor(values.min / step + EPSILON) * step, std::ceil(values.max / step - EPSILON) * step, step,
            subdivisions};
}

void Scale::set_font(const QFont &font) {
    tick_font_ = title_font_ = font;
    title_font_.setBold(true);
    if (font.pointSize() > 0)
        title_font_.setPointSize(qRound(font.pointSize() * 1.2));
    else
        title_font_.setPixelSize(qRound(font.pixelSize() * 1.2));
}

int Scale::tick_label_height() const {
    return QFontMetrics(tick_font_).height();
}

int Scale::tick_mark_size(int position, int subdivision_count) {
    if (position % subdivision_count == 0)
        return TICK_MARK_SIZE_LARGE;
    return subdivision_count % 2 == 0 && position % 2 == 0 ? TICK_MARK_SIZE_MEDIUM : TICK_MARK_SIZE_SMALL;
}

QString Scale::tick_text(double value, double step_size) {
    if (std::abs(value) < step_size * EPSILON)
        value = 0; // avoids "-0" and rounding errors
    if (step_size >= 1)
        return fixed(std::trunc(value), 0);
    QString text = fixed(value, 10);
    while (text.endsWith('0'))
        text.chop(1);
    return text.endsWith('.') ? text + '0' : text;
}

int Scale::half_digit_width() const {
    return qRound(QFontMetrics(tick_font_).horizontalAdvance("0123456789") / 20.0);
}

int Scale::title_height(int wrapping_width) const {
    if (title_text_.isEmpty())
        return 0;
    return QFontMetrics(title_font_)
        .boundingRect(0, 0, std::max(wrapping_width, 1), QWIDGETSIZE_MAX, Qt::AlignHCenter | Qt::TextWordWrap,
                      title_text_)
        .height();
}

XScale::XScale(const PlotOptions &options)
    : Scale(options.x_scale_title_text),
      value_diff_(options.x_diff),
      skip_last_tick_(options.x_scale_skip_last_tick),
      first_label_centered_(options.y_scale_visible) {}

void XScale::set_steps(double step_size, int step_subdivision_count) {
    step_size_ = step_size;
    step_subdivision_count_ = step_subdivision_count;
}

int XScale::total_height() const {
    return AXIS_LINE_THICKNESS + TICK_MARK_SIZE_LARGE + tick_label_height() + X_LABEL_TO_TITLE +
           title_height(QWIDGETSIZE_MAX) + TITLE_TO_BORDER;
}

void XScale::paint(QPainter &painter, int width, double value_min) const {
    if (width <= 0)
        return;
    use_hairlines(painter);
    painter.setFont(tick_font_);
    painter.drawLine(0, 0, width - 1, 0);

    const double first_step = std::floor(value_min / step_size_);
    const double factor = width / value_diff_;
    for (int i = 0;; ++i) {
        const double value = (first_step + double(i) / step_subdivision_count_) * step_size_;
        const double x = (value - value_min) * factor;
        const bool is_last = x >= width - 2;
        if (x > width + 2 || (is_last && skip_last_tick_))
            break;
        if (x < -2)
            continue;
        const int tick = std::min(qRound(x), width - 1);
        painter.drawLine(tick, 0, tick, tick_mark_size(i, step_subdivision_count_));
        if (i % step_subdivision_count_ != 0)
            continue;

        const QString text = tick_text(value, step_size_);
        const int text_width = QFontMetrics(tick_font_).horizontalAdvance(text);
        int left = tick - text_width / 2;
        if (is_last)
            left = tick + half_digit_width() - text_width;
        else if (i == 0 && !first_label_centered_)
            left = tick - half_digit_width();
        painter.drawText(left, AXIS_LINE_THICKNESS + TICK_MARK_SIZE_LARGE + QFontMetrics(tick_font_).ascent(), text);
    }

    painter.setFont(title_font_);
    painter.drawText(QRect(0, 0, width, total_height() - TITLE_TO_BORDER),
                     Qt::AlignHCenter | Qt::AlignBottom | Qt::TextDontClip, title_text_);
}

int YScale::minimum_height() const {
    int height = 6 * tick_label_height(); // 8 steps between 9 numbers, whose digits fill 3/4 of a line
    for (const QString &word : title_text_.split(' '))
        height = std::max(height, QFontMetrics(title_font_).horizontalAdvance(word));
    return height;
}

int YScale::total_width(int height) const {
    int widest_label = 0;
    for (int i = 0; i <= step_count(); ++i)
        widest_label = std::max(widest_label, QFontMetrics(tick_font_).horizontalAdvance(label(i)));
    return AXIS_LINE_THICKNESS + TICK_MARK_SIZE_LARGE + Y_TICK_TO_LABEL + widest_label + Y_LABEL_TO_TITLE +
           title_height(height) + TITLE_TO_BORDER;
}

void YScale::paint(QPainter &painter, int width, int height) const {
    const int axis = width - AXIS_LINE_THICKNESS;
    use_hairlines(painter);
    painter.setFont(tick_font_);
    painter.drawLine(axis, 0, axis, height - 1);

    const int subdivisions = ticks_.step_subdivision_count;
    const double tick_distance = (height - 1) / (ticks_.value_max - ticks_.value_min) * ticks_.step_size / subdivisions;
    for (int i = 0; i <= step_count() * subdivisions; ++i) {
        const int y = height - 1 - qRound(i * tick_distance);
        painter.drawLine(axis - tick_mark_size(i, subdivisions), y, axis, y);
        if (i % subdivisions == 0)
            painter.drawText(QRect(0, y - tick_label_height() / 2, axis - TICK_MARK_SIZE_LARGE - Y_TICK_TO_LABEL,
                                   tick_label_height()),
                             Qt::AlignRight | Qt::AlignVCenter | Qt::TextDontClip, label(i / subdivisions));
    }

    painter.setFont(title_font_);
    painter.translate(TITLE_TO_BORDER, height);
    painter.rotate(-90);
    painter.drawText(QRect(0, 0, height, title_height(height)), Qt::AlignHCenter | Qt::TextWordWrap | Qt::TextDontClip,
                     title_text_);
}

int YScale::step_count() const {
    return int((ticks_.value_max - ticks_.value_min) / ticks_.step_size + EPSILON);
}

QString YScale::label(int step) const {
    return tick_text(ticks_.value_min + step * ticks_.step_size, ticks_.step_size);
}
