#include "plugin_system/plugins/dmx/overview.h"

#include <QMouseEvent>
#include <QPainter>

#include "plugin_system/plugins/dmx/frame.h"

namespace dmx {

constexpr int HEIGHT = 32;

DMXOverview::DMXOverview(std::function<void(int)> on_click)
    : on_click_(std::move(on_click)), image_(CHANNELS, HEIGHT, QImage::Format_RGB32) {
    image_.fill(Qt::white);
    setFixedSize(image_.size());
    setObjectName("overview");
}

void DMXOverview::show_value(int channel, int value) {
    for (int y = 0; y < HEIGHT; ++y)
        image_.setPixel(channel, y, HEIGHT - y <= value / 8 ? qRgb(0, 0, 0) : qRgb(255, 255, 255));
    update();
}

void DMXOverview::paintEvent(QPaintEvent *) {
    QPainter(this).drawImage(0, 0, image_);
}

void DMXOverview::mousePressEvent(QMouseEvent *event) {
    if (event->button() == Qt::LeftButton)
        on_click_(event->x());
}

} // namespace dmx
