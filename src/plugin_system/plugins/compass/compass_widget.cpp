#include "plugin_system/plugins/compass/compass_widget.h"

#include <QPainter>

namespace compass {

constexpr int MARGIN = 10;
constexpr double DIAMETER = 120; // of the drawing before it is scaled to the widget
constexpr int DEGREES_BETWEEN_TICKS = 15;

static void draw_markings(QPainter &painter) {
    static const QStringList POINTS = {"N", "NE", "E", "SE", "S", "SW", "W", "NW"};
    constexpr int DEGREES_BETWEEN_POINTS = 45;

    QFont font = painter.font();
    font.setPixelSize(12);
    painter.setFont(font);
    for (int degrees = 0; degrees < 360; degrees += DEGREES_BETWEEN_TICKS) {
        const bool is_point = degrees % DEGREES_BETWEEN_POINTS == 0;
        painter.drawLine(0, is_point ? -40 : -45, 0, -50);
        if (is_point) {
            const QString &text = POINTS[degrees / DEGREES_BETWEEN_POINTS];
            painter.drawText(QPointF(-painter.fontMetrics().horizontalAdvance(text) / 2.0, -52), text);
        }
        painter.rotate(DEGREES_BETWEEN_TICKS);
    }
}

void CompassWidget::set_angle(double angle) {
    if (angle == angle_)
        return;
    angle_ = angle;
    update();
    emit angle_changed(angle);
}

void CompassWidget::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(width() / 2.0, height() / 2.0);
    const double scale = std::min(width() - MARGIN, height() - MARGIN) / DIAMETER;
    painter.scale(scale, scale);
    painter.setPen(palette().color(QPalette::WindowText));
    draw_markings(painter);

    painter.rotate(angle_);
    painter.setPen(Qt::NoPen);
    painter.setBrush(palette().color(QPalette::WindowText));
    painter.drawPolygon(QPolygon({{-10, 0}, {0, -45}, {10, 0}, {0, 45}}));
    painter.setBrush(Qt::red);
    painter.drawPolygon(QPolygon({{-5, -25}, {0, -45}, {5, -25}, {0, -30}}));
}

} // namespace compass
