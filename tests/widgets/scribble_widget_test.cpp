#include "widgets/scribble_widget.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QMouseEvent>
#include <QSignalSpy>
#include <QTest>

namespace {

const QRgb WHITE = qRgb(255, 255, 255);
const QRgb BLUE = qRgb(0, 0, 255);

int count(const QImage &image, QRgb color) {
    int pixels = 0;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x)
            pixels += image.pixel(x, y) == color;
    }
    return pixels;
}

// Drags the mouse from the center of one image pixel to that of another.
void drag(ScribbleWidget &canvas, Qt::MouseButton button, const QPoint &from, const QPoint &to) {
    const auto on_screen = [](const QPoint &pixel) { return pixel * 10 + QPoint(6, 6); };
    QTest::mousePress(&canvas, button, {}, on_screen(from));
    QMouseEvent move(QEvent::MouseMove, on_screen(to), Qt::NoButton, button, {});
    QApplication::sendEvent(&canvas, &move);
    QTest::mouseRelease(&canvas, button, {}, on_screen(to));
}

} // namespace

TEST(ScribbleWidget, DrawsWithTheLeftAndErasesWithTheRightButton) {
    ScribbleWidget canvas(8, 6, 10, Qt::white, Qt::blue);
    EXPECT_EQ(canvas.size(), QSize(82, 62));
    EXPECT_EQ(count(canvas.image(), BLUE), 48);
    QSignalSpy started(&canvas, &ScribbleWidget::scribbling_started);

    drag(canvas, Qt::LeftButton, {3, 2}, {3, 2});
    EXPECT_EQ(canvas.image().pixel(3, 2), WHITE);
    EXPECT_EQ(count(canvas.image(), WHITE), 1);

    drag(canvas, Qt::LeftButton, {0, 2}, {7, 2});
    EXPECT_EQ(count(canvas.image(), WHITE), 8);
    drag(canvas, Qt::RightButton, {1, 2}, {3, 2});
    EXPECT_EQ(count(canvas.image(), WHITE), 5);
    EXPECT_EQ(started.count(), 3);

    canvas.fill_image(Qt::red);
    drag(canvas, Qt::RightButton, {0, 0}, {0, 0});
    EXPECT_EQ(canvas.image().pixel(0, 0), BLUE);
}

TEST(ScribbleWidget, DrawsPixelsFromLists) {
    ScribbleWidget canvas(4, 2, 5, Qt::white, Qt::black);
    canvas.array_draw({1, 2, 3, 4, 5}, {0, 0, 0, 0, 9}, {7, 7, 7, 7, 7}, 10);
    EXPECT_EQ(canvas.image().pixel(2, 0), qRgb(30, 0, 70));
    EXPECT_EQ(canvas.image().pixel(0, 1), qRgb(50, 90, 70));
    EXPECT_EQ(canvas.image().pixel(1, 1), qRgb(0, 0, 0));
    canvas.array_draw(std::vector<int>(20, 1), std::vector<int>(20, 1), std::vector<int>(20, 1));
    EXPECT_EQ(count(canvas.image(), qRgb(1, 1, 1)), 8);
}

TEST(ScribbleWidget, ShowsEnlargedPixelsGridOutlineAndOverlay) {
    struct Canvas : ScribbleWidget {
        using ScribbleWidget::ScribbleWidget;
        void paint_overlay(QPaintEvent *, QPainter &painter) override { painter.fillRect(0, 0, 1, 1, Qt::green); }
    } canvas(3, 2, 5, Qt::white, Qt::blue, Qt::red, true, Qt::yellow);
    canvas.image().setPixel(1, 0, WHITE);
    const QImage shown = canvas.grab().toImage();
    EXPECT_EQ(QColor(shown.pixel(0, 0)), QColor(Qt::red));
    EXPECT_EQ(QColor(shown.pixel(16, 11)), QColor(Qt::red));
    EXPECT_EQ(QColor(shown.pixel(1, 1)), QColor(Qt::green));
    EXPECT_EQ(QColor(shown.pixel(2, 2)), QColor(Qt::blue));
    EXPECT_EQ(QColor(shown.pixel(6, 2)), QColor(Qt::yellow));
    EXPECT_EQ(QColor(shown.pixel(8, 2)), QColor(Qt::white));
}
