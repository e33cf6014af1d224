#include "widgets/scribble_widget.h"

#include <algorithm>

#include <QMouseEvent>
#include <QPainter>

#include "core/numbers.h"
#include "widgets/painting.h"

namespace {

const QPoint OUTLINE(1, 1);

QColor or_else(const QColor &color, const QColor &fallback) {
    return color.isValid() ? color : fallback;
}

} // namespace

ScribbleWidget::ScribbleWidget(int width, int height, int scaling_factor, const QColor &foreground_color,
                               const QColor &background_color, const QColor &outline_color, bool enable_grid,
                               const QColor &grid_color, QWidget *parent)
    : QWidget(parent),
      image_(width, height, QImage::Format_RGB32),
      scaling_factor_(scaling_factor),
      foreground_color_(foreground_color),
      background_color_(background_color),
      outline_color_(outline_color),
      grid_enabled_(enable_grid),
      grid_color_(grid_color) {
    setFixedSize(width * scaling_factor + 2, height * scaling_factor + 2);
    clear_image();
}

void ScribbleWidget::fill_image(const QColor &color) {
    image_.fill(color);
    update();
}

void ScribbleWidget::array_draw(const std::vector<int> &r, const std::vector<int> &g, const std::vector<int> &b,
                                int scale) {
    const std::size_t pixels = std::size_t(image_.width()) * image_.height();
    const std::size_t count = std::min({r.size(), g.size(), b.size(), pixels});
    for (std::size_t i = 0; i < count; ++i) {
        const QRgb color = qRgb(r[i] * scale, g[i] * scale, b[i] * scale);
        image_.setPixel(int(i) % image_.width(), int(i) / image_.width(), color);
    }
    update();
}

void ScribbleWidget::draw_line_to(const QPoint &point) {
    const auto pixel = [&](const QPoint &p) {
        return QPoint(floor_div(p.x(), scaling_factor_), floor_div(p.y(), scaling_factor_));
    };
    QPainter painter(&image_);
    const QColor color = drawing_with_ == Qt::LeftButton ? foreground_color_ : background_color_;
    painter.setPen(QPen(color, 1, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.drawLine(pixel(last_point_), pixel(point));
    last_point_ = point;
    update();
}

void ScribbleWidget::mousePressEvent(QMouseEvent *event) {
    emit scribbling_started();
    if (event->button() == Qt::LeftButton || event->button() == Qt::RightButton) {
        drawing_with_ = event->button();
        last_point_ = event->pos() - OUTLINE;
    }
}

void ScribbleWidget::mouseMoveEvent(QMouseEvent *event) {
    if (event->buttons() & drawing_with_)
        draw_line_to(event->pos() - OUTLINE);
}

void ScribbleWidget::mouseReleaseEvent(QMouseEvent *event) {
    if (event->button() != drawing_with_)
        return;
    draw_line_to(event->pos() - OUTLINE);
    drawing_with_ = Qt::NoButton;
}

void ScribbleWidget::paintEvent(QPaintEvent *event) {
    QPainter painter(this);
    draw_rect(painter, 0, 0, width(), height(), 1, or_else(outline_color_, palette().color(QPalette::WindowText)));

    const QRect area(QPoint(), image_.size() * scaling_factor_);
    painter.translate(OUTLINE);
    painter.setClipRect(area);
    painter.drawImage(area, image_);
    if (grid_enabled_) {
        // A cosmetic pen draws all lines with the same width, even at a screen scaling of 125 or 150 %.
        painter.setPen(QPen(or_else(grid_color_, palette().color(QPalette::Window)), 0));
        for (int x = scaling_factor_; x < area.width(); x += scaling_factor_)
            painter.drawLine(x, 0, x, area.height());
        for (int y = scaling_factor_; y < area.height(); y += scaling_factor_)
            painter.drawLine(0, y, area.width(), y);
    }
    paint_overlay(event, painter);
}
