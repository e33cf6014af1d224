#pragma once

#include <vector>

#include <QColor>
#include <QImage>
#include <QWidget>

// A small image shown enlarged, on which the user draws with the left mouse button and erases with the right one.
class ScribbleWidget : public QWidget {
    Q_OBJECT

public:
    // Invalid outline and grid colours are replaced by those of the palette.
    ScribbleWidget(int width, int height, int scaling_factor, const QColor &foreground_color,
                   const QColor &background_color, const QColor &outline_color = {}, bool enable_grid = true,
                   const QColor &grid_color = {}, QWidget *parent = nullptr);

    QColor foreground_color() const { return foreground_color_; }
    QColor background_color() const { return background_color_; }
    void set_foreground_color(const QColor &color) { foreground_color_ = color; }

    QImage &image() { return image_; } // call update() after changing it
    void fill_image(const QColor &color);
    void clear_image() { fill_image(background_color_); }
    void array_draw(const std::vector<int> &r, const std::vector<int> &g, const std::vector<int> &b, int scale = 1);
    void draw_line_to(const QPoint &point); // from the last mouse position; in pixels of the enlarged image

signals:
    void scribbling_started();

protected:
    // Draws on top of the enlarged image, whose upper left corner is the painter's origin.
    virtual void paint_overlay(QPaintEvent *, QPainter &) {}

    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    QImage image_;
    int scaling_factor_;
    QColor foreground_color_;
    QColor background_color_;
    QColor outline_color_;
    bool grid_enabled_;
    QColor grid_color_;
    Qt::MouseButton drawing_with_ = Qt::NoButton;
    QPoint last_point_;
};
