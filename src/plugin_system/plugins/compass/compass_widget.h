#pragma once

#include <QWidget>

namespace compass {

// A compass rose with a needle. At 0 degrees the needle's red tip points to "N", at 90 to "E".
class CompassWidget : public QWidget {
    Q_OBJECT

public:
    using QWidget::QWidget;

    double angle() const { return angle_; }
    void set_angle(double angle);

    QSize sizeHint() const override { return {100, 100}; }
    QSize minimumSizeHint() const override { return sizeHint(); }

signals:
    void angle_changed(double angle);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    double angle_ = 0;
};

} // namespace compass
