#include "widgets/level_bar.h"

#include <algorithm>

#include <QLinearGradient>

#include "core/numbers.h"
#include "widgets/painting.h"

namespace {

constexpr int BAR_WIDTH = 200;
constexpr int BAR_HEIGHT = 10;
constexpr int BORDER = 3;

} // namespace

LevelBar::LevelBar(int low, int high, QWidget *parent) : QWidget(parent), low_(low), high_(high), value_(low) {
    setFixedSize(BAR_WIDTH + 2 * BORDER, BAR_HEIGHT + 2 * BORDER);
}

void LevelBar::set_value(int value) {
    value_ = std::clamp(value, low_, high_);
    update();
}

void LevelBar::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.fillRect(rect(), QColor(245, 245, 245));
    draw_rect(painter, 0, 0, width(), height(), 1, QColor(190, 190, 190));

    QLinearGradient gradient(0, 0, BAR_WIDTH, 0);
    gradient.setColorAt(0, Qt::green);
    gradient.setColorAt(1, Qt::red);
    // At the lowest level, the bar is one pixel wide.
    const double level = double(value_ - low_) / (high_ - low_);
    const int bar_width = int(round_half_even((BAR_WIDTH - 1) * level + 1));
    painter.fillRect(BORDER, BORDER, bar_width, BAR_HEIGHT, gradient);
}
