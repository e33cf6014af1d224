#pragma once

#include <QWidget>

#include "plugin_system/plugins/thermal_imaging/picture.h"

namespace thermal_imaging {

// The enlarged picture with its regions of interest. Dragging selects a region if picture.selecting() is set.
class ThermalImage : public QWidget {
public:
    ThermalImage(Picture &picture, QWidget *parent);

    void set_image_pixel_size(int size); // screen pixels per camera pixel

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    void draw_spotmeter(QPainter &painter, const Roi::Corners &corners) const;
    void drag_to(QPoint position);

    Picture &picture_;
    int image_pixel_size_ = 0;
    QPoint first_corner_;
    bool dragging_ = false;
};

// The colours of the palette, from the lowest value to the highest.
class ThermalImageBar : public QWidget {
public:
    static constexpr int HEIGHT = 20;

    ThermalImageBar(Picture &picture, QWidget *parent);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    Picture &picture_;
};

// The image, with its lowest and highest temperature and the palette below it.
class ThermalView : public QWidget {
public:
    explicit ThermalView(Picture &picture);

    static constexpr int SMALLEST_PIXEL_SIZE = 5;
    void set_image_pixel_size(int size);

protected:
    int height_without_image() const;

private:
    ThermalImage *image_;
    ThermalImageBar *bar_;
    QWidget *minmax_;
};

// A ThermalView whose image is as large as the window allows.
class ResizableThermalView final : public ThermalView {
public:
    explicit ResizableThermalView(Picture &picture);

protected:
    void resizeEvent(QResizeEvent *event) override;
};

} // namespace thermal_imaging
