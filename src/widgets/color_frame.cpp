#include "widgets/color_frame.h"

#include "widgets/painting.h"

ColorFrame::ColorFrame(int width, int height, const QColor &color, QWidget *parent) : QFrame(parent), color_(color) {
    setFixedSize(width, height);
}

void ColorFrame::set_color(const QColor &color) {
    color_ = color;
    update();
}

void ColorFrame::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.fillRect(rect(), color_);
    draw_rect(painter, 0, 0, width(), height(), 1, Qt::black);
}
