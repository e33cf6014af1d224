#include "plugin_system/plugins/thermal_imaging/thermal_image.h"

#include <algorithm>

#include <QLabel>
#include <QMouseEvent>
#include <QVBoxLayout>

#include "widgets/painting.h"

namespace thermal_imaging {

ThermalImage::ThermalImage(Picture &picture, QWidget *parent) : QWidget(parent), picture_(picture) {
    setObjectName("thermal_image");
    setAttribute(Qt::WA_OpaquePaintEvent);
    connect(&picture, &Picture::changed, this, qOverload<>(&QWidget::update));
}

void ThermalImage::set_image_pixel_size(int size) {
    image_pixel_size_ = size;
    setFixedSize(IMAGE_WIDTH * size, IMAGE_HEIGHT * size);
}

void ThermalImage::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::SmoothPixmapTransform, picture_.is_smooth());
    painter.drawImage(rect(), picture_.image().convertToFormat(QImage::Format_RGB32));

    if (const auto &roi = picture_.roi(AGC_ROI); roi && picture_.is_high_contrast()) {
        const auto [left, top, right, bottom] = roi->for_device();
        const int size = image_pixel_size_, middle = size / 2;
        draw_rect(painter, left * size + middle, top * size + middle, (right - left) * size + 1,
                  (bottom - top) * size + 1, 1, Qt::green);
    }
    if (const auto &roi = picture_.roi(SPOTMETER_ROI))
        draw_spotmeter(painter, roi->for_device());
}

// Draws a cross in the middle, and ticks along the edges at the corners.
void ThermalImage::draw_spotmeter(QPainter &painter, const Roi::Corners &corners) const {
    const int size = image_pixel_size_, middle = size / 2, tick = size;
    const int left = corners[0] * size + middle + 1, top = corners[1] * size + middle + 1;
    const int right = corners[2] * size + middle - 1, bottom = corners[3] * size + middle - 1;
    painter.setPen(QPen(Qt::white, 1));
    if (right - left > size || bottom - top > size) {
        for (const int x : {left, right}) {
            for (const int y : {top, bottom}) {
                painter.drawLine(x, y, x == left ? x + tick : x - tick, y);
                painter.drawLine(x, y, x, y == top ? y + tick : y - tick);
            }
        }
    }
    const QPointF center((left + right) / 2.0, (top + bottom) / 2.0);
    painter.drawLine(center - QPointF(tick, 0), center + QPointF(tick, 0));
    painter.drawLine(center - QPointF(0, tick), center + QPointF(0, tick));
}

void ThermalImage::mousePressEvent(QMouseEvent *event) {
    if (event->button() != Qt::LeftButton || !picture_.selecting())
        return;
    dragging_ = true;
    first_corner_ = {-1, -1};
    drag_to(event->pos());
}

void ThermalImage::mouseMoveEvent(QMouseEvent *event) {
    if (dragging_)
        drag_to(event->pos());
}

void ThermalImage::mouseReleaseEvent(QMouseEvent *event) {
    if (event->button() != Qt::LeftButton || !std::exchange(dragging_, false) || !picture_.selecting())
        return;
    drag_to(event->pos());
    picture_.end_selection();
}

void ThermalImage::drag_to(QPoint position) {
    const auto clip = [this](int coordinate, int size) {
        return std::clamp(coordinate / image_pixel_size_, 0, size - 1);
    };
    const QPoint corner(clip(position.x(), IMAGE_WIDTH), clip(position.y(), IMAGE_HEIGHT));
    if (first_corner_.x() < 0)
        first_corner_ = corner;
    const auto beside = [](int coordinate, int first, int size) {
        return coordinate == first ? std::min(coordinate + 1, size - 1) : coordinate;
    };
    if (picture_.selecting())
        picture_.set_roi(*picture_.selecting(), {first_corner_,
                                                 {beside(corner.x(), first_corner_.x(), IMAGE_WIDTH),
                                                  beside(corner.y(), first_corner_.y(), IMAGE_HEIGHT)}});
}

ThermalImageBar::ThermalImageBar(Picture &picture, QWidget *parent) : QWidget(parent), picture_(picture) {
    setFixedHeight(HEIGHT);
    connect(&picture, &Picture::changed, this, qOverload<>(&QWidget::update));
}

void ThermalImageBar::paintEvent(QPaintEvent *) {
    const QVector<QRgb> palette = picture_.image().colorTable();
    const QImage colors(reinterpret_cast<const uchar *>(palette.data()), palette.size(), 1, QImage::Format_RGB32);
    QPainter(this).drawImage(rect(), colors);
}

ThermalView::ThermalView(Picture &picture)
    : image_(new ThermalImage(picture, this)), bar_(new ThermalImageBar(picture, this)), minmax_(new QWidget) {
    auto *minimum = new QLabel, *maximum = new QLabel;
    minimum->setObjectName("temperature_min");
    maximum->setObjectName("temperature_max");
    const auto show_minmax = [=, &picture] {
        minimum->setText(picture.minimum_text());
        maximum->setText(picture.maximum_text());
    };
    connect(&picture, &Picture::changed, this, show_minmax);
    show_minmax();
    auto *labels = new QHBoxLayout(minmax_);
    labels->setContentsMargins(0, 0, 0, 0);
    labels->addWidget(minimum);
    labels->addStretch();
    labels->addWidget(maximum);
    minmax_->setFixedHeight(minmax_->fontMetrics().height());

    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addStretch();
    for (QWidget *widget : {static_cast<QWidget *>(image_), minmax_, static_cast<QWidget *>(bar_)})
        column->addWidget(widget, 0, Qt::AlignHCenter);
    column->addStretch();
    set_image_pixel_size(SMALLEST_PIXEL_SIZE);
}

void ThermalView::set_image_pixel_size(int size) {
    image_->set_image_pixel_size(size);
    minmax_->setFixedWidth(image_->width());
    bar_->setFixedWidth(image_->width());
}

int ThermalView::height_without_image() const {
    return ThermalImageBar::HEIGHT + minmax_->height() + 2 * layout()->spacing();
}

ResizableThermalView::ResizableThermalView(Picture &picture) : ThermalView(picture) {
    setMinimumSize(IMAGE_WIDTH * SMALLEST_PIXEL_SIZE, IMAGE_HEIGHT * SMALLEST_PIXEL_SIZE + height_without_image());
}

void ResizableThermalView::resizeEvent(QResizeEvent *event) {
    ThermalView::resizeEvent(event);
    const int size = std::min(width() / IMAGE_WIDTH, (height() - height_without_image()) / IMAGE_HEIGHT);
    // The size has to be odd, since the regions' lines run through the middle of the pixels.
    set_image_pixel_size(std::max(SMALLEST_PIXEL_SIZE, size % 2 == 0 ? size - 1 : size));
}

} // namespace thermal_imaging
