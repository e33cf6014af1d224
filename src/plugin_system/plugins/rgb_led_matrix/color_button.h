#pragma once

#include <QColor>
#include <QPushButton>

namespace rgb_led_matrix {

// Shows a colour. A click lets the user choose another one.
class QColorButton : public QPushButton {
    Q_OBJECT

public:
    explicit QColorButton(const QColor &color, QWidget *parent = nullptr);

    QColor color() const { return color_; }
    void set_color(const QColor &color);

signals:
    void colorChanged(const QColor &color);

private:
    void choose();

    QColor color_;
};

} // namespace rgb_led_matrix
