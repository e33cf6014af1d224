#include "widgets/pixels.h"

#include <gtest/gtest.h>

#include <QLineEdit>
#include <QTest>

#include "widgets/latin1_edit.h"

TEST(Pixels, AreFoundByTheirColourAndPainted) {
    QImage image(3, 2, QImage::Format_RGB32);
    image.fill(Qt::black);
    image.setPixelColor(2, 0, Qt::white);
    image.setPixelColor(0, 1, QColor(255, 255, 254));
    EXPECT_EQ(find_pixels(image, Qt::white), std::vector<bool>({false, false, true, false, false, false}));

    paint_pixels(image, {true, false, false, false, true}, Qt::red); // leaves the other pixels unchanged
    EXPECT_EQ(find_pixels(image, Qt::red), std::vector<bool>({true, false, false, false, true, false}));
    EXPECT_EQ(image.pixelColor(2, 0), QColor(Qt::white));
    paint_pixels(image, std::vector<bool>(100), Qt::red, Qt::blue);
    EXPECT_EQ(find_pixels(image, Qt::blue), std::vector<bool>(6, true));
}

TEST(Pixels, AreConvertedToPagesWithTheTopPixelInTheLowestBit) {
    const auto page_of = [](size_t x, size_t y) {
        std::vector<bool> pixels(128 * 64);
        pixels[y * 128 + x] = true;
        const std::vector<uint8_t> pages = to_pages(pixels, 128);
        EXPECT_EQ(pages.size(), 1024u);
        const auto lit = std::find_if(pages.begin(), pages.end(), [](uint8_t byte) { return byte != 0; });
        EXPECT_EQ(std::count(pages.begin(), pages.end(), 0), 1023);
        return std::pair(int(lit - pages.begin()), int(*lit));
    };
    EXPECT_EQ(page_of(0, 0), std::pair(0, 1));
    EXPECT_EQ(page_of(0, 7), std::pair(0, 128));
    EXPECT_EQ(page_of(0, 8), std::pair(128, 1));
    EXPECT_EQ(page_of(127, 62), std::pair(1023, 64));
}

TEST(Latin1Edit, AcceptsOnlyCharactersOfOneByte) {
    const std::unique_ptr<QLineEdit> edit(latin1_edit(6));
    QTest::keyClicks(edit.get(), "50");
    for (const QChar character : {QChar(0x20AC), QChar(0xB0), QChar(0x142), QChar(0xFF)})
        QTest::sendKeyEvent(QTest::Click, edit.get(), Qt::Key_unknown, QString(character), Qt::NoModifier);
    EXPECT_EQ(edit->text(), QString::fromUtf8("50°ÿ"));
}
