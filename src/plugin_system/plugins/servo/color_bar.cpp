#include "plugin_system/plugins/servo/color_bar.h"

#include <algorithm>

#include <QPainter>

namespace servo {

// Interpolates between the colours in HSV. share runs from 0 to 1.
static QColor mix(const QColor &from, const QColor &to, double share) {
    const auto component = [share](int from, int to) { return from + int(share * (to - from) + 0.5); };
    return QColor::fromHsv(component(from.hue(), to.hue()), component(from.saturation(), to.saturation()),
                           component(from.value(), to.value()));
}

ColorBar::ColorBar(Qt::Orientation orientation, QWidget *parent) : QWidget(parent), orientation_(orientation) {}

void ColorBar::grey() {
    set_colors(Qt::gray, Qt::black);
}

void ColorBar::color() {
    set_colors(Qt::red, Qt::green);
}

void ColorBar::set_colors(const QColor &light, const QColor &dark) {
    light_ = light;
    dark_ = dark;
    update();
}

void ColorBar::set_height(int percent) {
    height_ = std::clamp(percent, 0, 100);
    update();
}

void ColorBar::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    const bool upright = orientation_ == Qt::Vertical;
    const int length = upright ? height() : width();
    for (int i = length - length * height_ / 100; i < length; ++i)
        painter.fillRect(upright ? QRect(0, i, width(), 1) : QRect(i, 0, 1, height()),
                         mix(light_, dark_, double(i) / length));
}

} // namespace servo
