#include "widgets/hexedit_widget.h"

#include <gtest/gtest.h>

#include <QAction>
#include <QApplication>
#include <QClipboard>
#include <QFontDatabase>
#include <QMenu>
#include <QScrollBar>
#include <QTest>

namespace {

QByteArray letters(int count) {
    QByteArray bytes;
    for (int i = 0; i < count; ++i)
        bytes += char('a' + i % 26);
    return bytes;
}

class HexView : public testing::Test {
protected:
    HexView() : view(QFontDatabase::systemFont(QFontDatabase::FixedFont)) {
        const QFontMetricsF metrics(view.font());
        cell = metrics.horizontalAdvance('X');
        line = metrics.height();
        view.resize(1200, int(10.5 * line) + 4); // 10 rows
        view.show();
    }

    std::string copied() {
        view.copySelection();
        return QApplication::clipboard()->text().toStdString();
    }

    // Returns the center of a byte's first character in the hex column.
    QPoint hex(int row, int byte) const {
        return QPointF((9.75 + 0.5 + 3 * byte + 0.5) * cell, (row + 0.5) * line).toPoint();
    }
    QPoint character(int row, int byte) const {
        return QPointF((9.75 + 0.5 + 47 + 0.5 + 0.5 + byte + 0.5) * cell, (row + 0.5) * line).toPoint();
    }
    void drag(const QPoint &from, const QPoint &to) {
        QTest::mousePress(view.viewport(), Qt::LeftButton, {}, from);
        QMouseEvent move(QEvent::MouseMove, to, Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(view.viewport(), &move);
        QTest::mouseRelease(view.viewport(), Qt::LeftButton, {}, to);
    }

    QHexeditWidget view;
    double cell, line;
};

} // namespace

TEST_F(HexView, CopiesTheSelectedBytesInTheirRows) {
    view.appendData("ABCDEFGHIJKLMN\n P\x7f\xffQ");
    view.selectAll();
    EXPECT_EQ(copied(), "0000:0010|41 42 43 44 45 46 47 48 49 4a 4b 4c 4d 4e 0a 20|ABCDEFGHIJKLMN. |\n"
                        "0010:0020|50 7f ff 51 |P..Q|\n");
    view.setSelected(14, 3);
    view.setShowAddress(false);
    EXPECT_EQ(copied(), "                                          0a 20|              . |\n"
                        "50          |P   |\n");
    view.setShowHexDump(false);
    EXPECT_EQ(copied(), "              . |\n"
                        "P   |\n");

    QApplication::clipboard()->setText("before");
    view.deselect();
    EXPECT_EQ(copied(), "before");
}

TEST_F(HexView, CombinesWordsLeastSignificantByteFirst) {
    view.setWordWidth(2);
    view.setRowWidth(2);
    view.setAddressOffset(0x12340);
    view.appendData(QByteArray("\x01\x02\x03\x04\x05\x06\x07", 7));
    view.setShowAsciiDump(false);
    view.selectAll();
    EXPECT_EQ(copied(), "12340:12344|0201 0403|\n12344:12348|0605 |\n");
}

TEST_F(HexView, SelectsWithTheMouse) {
    view.appendData(letters(40));
    drag(hex(0, 5), hex(0, 2));
    EXPECT_EQ(view.selectedBytesAddress(), 2);
    EXPECT_EQ(view.selectedBytesSize(), 3);
    drag(character(0, 14), character(1, 2));
    EXPECT_EQ(view.selectedBytesAddress(), 14);
    EXPECT_EQ(view.selectedBytesSize(), 4);
    drag(hex(0, 0), hex(0, 16)); // right of the last byte
    EXPECT_EQ(view.selectedBytesSize(), 16);
    drag(hex(1, 0), hex(9, 0));
    EXPECT_EQ(view.selectedBytesSize(), 24);
    QTest::mouseDClick(view.viewport(), Qt::LeftButton, {}, hex(1, 3));
    EXPECT_EQ(view.selectedBytesAddress(), 19);
    EXPECT_EQ(view.selectedBytesSize(), 1);
    QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, hex(5, 0)); // below the data
    EXPECT_FALSE(view.hasSelectedText());
}

TEST_F(HexView, ScrollsByRowsAndByBytes) {
    view.appendData(letters(30 * 16 - 3));
    QApplication::processEvents(); // updates the visibility of the scroll bars
    EXPECT_EQ(view.verticalScrollBar()->maximum(), 20);
    EXPECT_EQ(view.firstVisibleAddress(), 20 * 16);

    const auto press = [&](Qt::Key key) { QTest::keyClick(&view, key, Qt::ControlModifier); };
    press(Qt::Key_Home);
    EXPECT_EQ(view.firstVisibleAddress(), 0);
    press(Qt::Key_Up);
    EXPECT_EQ(view.firstVisibleAddress(), 0);
    press(Qt::Key_Down);
    press(Qt::Key_Down);
    EXPECT_EQ(view.firstVisibleAddress(), 2);
    view.verticalScrollBar()->setValue(5);
    EXPECT_EQ(view.firstVisibleAddress(), 4 * 16 + 2);
    press(Qt::Key_Up);
    EXPECT_EQ(view.firstVisibleAddress(), 4 * 16 + 1);
    view.verticalScrollBar()->setValue(0);
    EXPECT_EQ(view.firstVisibleAddress(), 0);
    view.verticalScrollBar()->setValue(5);
    EXPECT_EQ(view.firstVisibleAddress(), 5 * 16);

    // Scrolls down to the last byte and no further.
    int previous = -1;
    while (view.firstVisibleAddress() > previous) {
        previous = int(view.firstVisibleAddress());
        press(Qt::Key_Down);
    }
    EXPECT_EQ(view.firstVisibleAddress(), 30 * 16 - 3 - 10 * 16);
    press(Qt::Key_Up);
    press(Qt::Key_A);
    EXPECT_EQ(QString::fromStdString(copied()).count('\n'),
              31); // the rows as shown, preceded by a partial one
}

TEST_F(HexView, KeepsTheNewestBytesWithTheirAddresses) {
    const int mebibyte = 1024 * 1024;
    for (int i = 0; i < 65; ++i)
        view.appendData(QByteArray(mebibyte, char('0' + i % 10)));
    view.appendData("end");
    EXPECT_LE(view.dataSize(), 64 * mebibyte);
    EXPECT_GE(view.dataSize(), 56 * mebibyte);
    view.setSelected(view.dataSize() - 3, 3);
    EXPECT_EQ(view.selectedBytesAddress(), 65 * mebibyte);
    view.setShowHexDump(false);
    EXPECT_EQ(copied(), "4100000:4100010|end|\n");

    view.clear();
    view.appendData("new");
    EXPECT_EQ(view.firstVisibleAddress(), 0);
}

TEST_F(HexView, ItsMenuTogglesTheColumns) {
    QContextMenuEvent event(QContextMenuEvent::Mouse, {5, 5}, view.mapToGlobal({5, 5}));
    QApplication::sendEvent(view.viewport(), &event);
    auto *menu = view.findChild<QMenu *>();
    ASSERT_TRUE(menu);
    menu->actions().at(1)->trigger();
    EXPECT_FALSE(view.showHexDump());
    EXPECT_TRUE(view.showAddress());
    menu->close();
}
