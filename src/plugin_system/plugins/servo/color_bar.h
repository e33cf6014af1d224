#pragma once

#include <QWidget>

namespace servo {

// A bar that is filled from its lower or right end, with a colour gradient.
class ColorBar : public QWidget {
public:
    explicit ColorBar(Qt::Orientation orientation, QWidget *parent = nullptr);

    void grey();  // from black to grey
    void color(); // from green to red
    void set_height(int percent);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    void set_colors(const QColor &light, const QColor &dark);

    const Qt::Orientation orientation_;
    QColor light_ = Qt::gray, dark_ = Qt::black;
    int height_ = 100;
};

} // namespace servo
