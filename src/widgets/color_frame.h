#pragma once

#include <QColor>
#include <QFrame>

// A rectangle of one colour in a black frame.
class ColorFrame : public QFrame {
    Q_OBJECT

public:
    ColorFrame(int width, int height, const QColor &color, QWidget *parent = nullptr);

    void set_color(const QColor &color);
    QColor color() const { return color_; }

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QColor color_;
};
