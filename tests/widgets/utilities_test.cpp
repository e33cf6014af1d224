/*
 * Judges picture loading, outline drawing and the save dialog by what they leave behind: pixel
 * values, a returned name and the active modal widget. The resources directory is shared state, so
 * the first test ends by pointing it at the program's directory, because its temporary one
 * vanishes with the test.
 */
#include "widgets/utilities.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QFileDialog>
#include <QMessageBox>
#include <QTemporaryDir>
#include <QTimer>

#include "core/resources.h"
#include "widgets/painting.h"

TEST(Utilities, TheMaskColourOfAPictureBecomesTransparent) {
    const QTemporaryDir directory;
    QImage picture(2, 1, QImage::Format_RGB32);
    picture.setPixelColor(0, 0, QColor(255, 0, 240));
    // Differs from the mask colour by one step of blue, so only an exact match may turn
    // transparent.
    picture.setPixelColor(1, 0, QColor(255, 0, 241));
    ASSERT_TRUE(picture.save(directory.filePath("relay.bmp")));
    set_resources_directory(directory.path());
    const QImage masked = load_masked_pixmap("relay.bmp").toImage();
    EXPECT_EQ(masked.pixelColor(0, 0).alpha(), 0);
    EXPECT_EQ(masked.pixelColor(1, 0), QColor(255, 0, 241));
    EXPECT_TRUE(load_masked_pixmap("none.bmp").isNull());
    set_resources_directory(QFileInfo(get_program_path()).path());
}

TEST(Utilities, TheOutlineOfARectangleLiesInsideIt) {
    QImage image(7, 6, QImage::Format_ARGB32);
    image.fill(Qt::transparent);
    {
        QPainter painter(&image);
        draw_rect(painter, 1, 1, 5, 4, 1, Qt::black);
    }
    // Five columns from x = 1 end at 5 and four rows from y = 1 end at 4, so the outline adds
    // nothing to the given size.
    const char *expected[] = {".......", ".#####.", ".#...#.", ".#...#.", ".#####.", "......."};
    for (int y = 0; y < 6; y++)
        for (int x = 0; x < 7; x++)
            EXPECT_EQ(image.pixelColor(x, y).alpha() > 0, expected[y][x] == '#') << x << ", " << y;
}

TEST(Utilities, AFileDialogClosesWithItsParent) {
    const QTemporaryDir directory;
    QFile present(directory.filePath("present.log"));
    ASSERT_TRUE(present.open(QIODevice::WriteOnly));
    for (const bool asks_about_replacing : {false, true}) {
        auto *parent = new QWidget;
        parent->show();
        // Queued before the blocking call below, this runs inside the dialog's own event loop.
        QTimer::singleShot(0, [&] {
            auto *dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            if (!asks_about_replacing)
                return delete parent;
            // Must be queued before accept(), which blocks in the question about replacing the
            // existing file.
            QTimer::singleShot(0, [&] {
                EXPECT_TRUE(qobject_cast<QMessageBox *>(QApplication::activeModalWidget()));
                delete parent;
            });
            static_cast<QDialog *>(dialog)->accept();
        });
        EXPECT_EQ(get_save_file_name(parent, "Save Log", present.fileName()), "");
        EXPECT_FALSE(QApplication::activeModalWidget());
    }
}
