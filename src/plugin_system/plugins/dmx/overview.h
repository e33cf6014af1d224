#pragma once

#include <functional>

#include <QImage>
#include <QWidget>

namespace dmx {

// Shows all channels at a glance, each as a bar.
class DMXOverview : public QWidget {
public:
    explicit DMXOverview(std::function<void(int channel)> on_click);

    void show_value(int channel, int value);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;

private:
    const std::function<void(int)> on_click_;
    QImage image_;
};

} // namespace dmx
