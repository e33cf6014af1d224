#include "plugin_system/plugins/line/reflectivity_frame.h"

#include <QPainter>

ReflectivityFrame::ReflectivityFrame() {
    setMinimumSize(150, 150);
}

void ReflectivityFrame::set_reflectivity(int reflectivity) {
    reflectivity_ = reflectivity;
    update();
}

void ReflectivityFrame::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    QLinearGradient gradient(0, 0, 0, height());
    gradient.setColorAt(0, Qt::white);
    gradient.setColorAt(1, Qt::black);
    painter.fillRect(rect(), gradient);

    const double y = height() - reflectivity_ * height() / 4095.0;
    painter.setPen(Qt::red);
    painter.drawLine(QPointF(0, y), QPointF(width(), y));
}
