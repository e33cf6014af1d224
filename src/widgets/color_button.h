#pragma once

#include <QColor>
#include <QPushButton>
#include <QVector>

// A button painted as a lamp or as a segment of a display.
class ColorButton : public QPushButton {
    Q_OBJECT

public:
    enum class Style { rectangular, circular };

    explicit ColorButton(QWidget *parent = nullptr) : QPushButton(parent) {}

    // background_color is shown while the lamp is off. It and border_color default to the palette's colours.
    void initialize(const QVector<QColor> &brightness_colors, const QColor &background_color = {},
                    const QColor &border_color = {}, Style style = Style::rectangular);

    void switch_on() { switch_on(brightness_); }
    void switch_on(int brightness); // index into brightness_colors
    void switch_off();
    bool on() const { return on_; }
    void set_brightness(int brightness) { brightness_ = brightness; } // visible after the next repaint

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    bool on_ = false;
    int brightness_ = 0;
    QVector<QColor> brightness_colors_;
    QColor background_color_;
    QColor border_color_;
    Style style_ = Style::rectangular;
};
