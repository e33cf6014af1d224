#include "oxa/console/terminal_widget.h"

#include <atomic>

#include <gmock/gmock.h>

#include <QClipboard>

#include "core/exception_reporter.h"
#include "core/job.h"
#include "tests/oxa/console/serial_host.h"
#include "tests/support/print_qt.h"
#include "tests/support/soon.h"

using oxa::TerminalWidget;

namespace {

struct TerminalWidgets : testing::Test {
    TerminalWidgets() {
        terminal.show();
        terminal.execute(host.port());
        terminal.send("!");
        host.read_until("!"); // output is lost until the port is open
    }

    ~TerminalWidgets() override {
        terminal.stop();
        wait_for_jobs();
    }

    // Returns the middle of a cell.
    QPoint cell(int column, int row) const {
        return QPoint((2 * column + 1) * terminal.width() / 160, (2 * row + 1) * terminal.height() / 48);
    }

    QString drag(QPoint from, QPoint to) {
        QTest::mousePress(&terminal, Qt::LeftButton, {}, from);
        QMouseEvent move(QEvent::MouseMove, to, Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(&terminal, &move);
        QTest::mouseRelease(&terminal, Qt::LeftButton, {}, to);
        return terminal.text_selection();
    }

    bool shows(const QString &text) {
        return soon([&] { return drag({1, 1}, {5000, 5000}).contains(text); });
    }

    SerialHost host;
    TerminalWidget terminal;
};

} // namespace

TEST_F(TerminalWidgets, TalkWithAHost) {
    host.print("login: ");
    EXPECT_TRUE(shows("login: "));
    QTest::keyClicks(&terminal, "~root");
    for (const int key : {Qt::Key_Backspace, Qt::Key_Tab, Qt::Key_Up, Qt::Key_F5, Qt::Key_Return})
        QTest::keyClick(&terminal, Qt::Key(key));
    EXPECT_EQ(host.read_until("\r"), "~root\x7F\t\x1b[A\x1b[15~\r");
    host.print("\x1b[c\x1b[5n"); // two requests, both are answered
    EXPECT_EQ(host.read_until("0n"), "\x1b[?1;2c\x1b[0n");

    terminal.stop();
    QTest::keyClicks(&terminal, "nobody hears this");
    SerialHost another;
    terminal.execute(another.port());
    QTest::keyClicks(&terminal, "hello");
    EXPECT_EQ(another.read_until("o"), "hello");
}

TEST_F(TerminalWidgets, ShowTheEndOfALongOutput) {
    std::string lines;
    for (int i = 0; i < 20'000; ++i)
        lines += "line " + std::to_string(i) + "\r\n";
    host.print(lines);
    EXPECT_TRUE(shows("line 19999"));
}

TEST_F(TerminalWidgets, SelectCellsAndWords) {
    host.print("abc_def.ghi jkl\r\n漢字 second\r\nend");
    ASSERT_TRUE(shows("end"));
    const QPoint half_cell(cell(1, 0).x() - cell(0, 0).x() - 1, cell(0, 1).y() - cell(0, 0).y() - 1);
    for (const QPoint offset : {QPoint(0, 0), half_cell / 3, -half_cell / 3}) // anywhere in the cells
        EXPECT_EQ(drag(cell(4, 0) + offset, cell(4, 0) + offset + QPoint(1, 0)), "d");
    EXPECT_EQ(drag(cell(8, 0) - QPoint(2, 0), cell(10, 0) + QPoint(2, 0)), "ghi");
    EXPECT_EQ(drag(cell(10, 0) + QPoint(2, 0), cell(8, 0) - QPoint(2, 0)), "ghi");
    EXPECT_EQ(drag(cell(5, 1) - QPoint(2, 0), cell(7, 0) + QPoint(2, 0)), "ef.\nsec");
    EXPECT_EQ(drag(cell(2, 2) - QPoint(2, 0), {5000, 5000}).trimmed(), "d");

    for (const auto &[column, row, word] : {std::tuple(4, 0, "abc_def"), {13, 0, "jkl"}, {1, 1, "漢字"}, {20, 0, ""}}) {
        QTest::mouseDClick(&terminal, Qt::LeftButton, {}, cell(column, row));
        EXPECT_EQ(terminal.text_selection(), word);
    }
    QTest::mouseDClick(&terminal, Qt::LeftButton, {}, cell(4, 0));
    terminal.copy_selection_to_clipboard();
    EXPECT_EQ(QApplication::clipboard()->text(), "abc_def");
    QTest::mouseClick(&terminal, Qt::LeftButton, {}, cell(4, 0));
    terminal.copy_selection_to_clipboard(); // nothing is selected
    EXPECT_EQ(QApplication::clipboard()->text(), "abc_def");
}

TEST_F(TerminalWidgets, GrowAndShrinkWithTheirFont) {
    const QSize size = terminal.size();
    QTest::keyClick(&terminal, Qt::Key_Plus, Qt::ControlModifier);
    EXPECT_EQ(terminal.font().pixelSize(), 16);
    EXPECT_GT(terminal.width(), size.width());
    QTest::keyClick(&terminal, Qt::Key_Minus, Qt::ControlModifier);
    EXPECT_EQ(terminal.size(), size);
    for (int i = 0; i < 20; ++i)
        terminal.zoom_out();
    EXPECT_GE(terminal.font().pixelSize(), 6);
}

TEST_F(TerminalWidgets, ReportADisconnectedPortOnce) {
    std::atomic<int> reports = 0;
    const ExceptionReporter reporter([&](const QByteArray &report, const std::stop_token &) {
        EXPECT_THAT(report.toStdString(),
                    testing::HasSubstr("Could not write to serial console: the port was disconnected"));
        ++reports;
        return 1;
    });
    host.print("connected");
    ASSERT_TRUE(shows("connected"));
    host.unplug();
    EXPECT_TRUE(soon([&] {
        QTest::keyClicks(&terminal, "hello");
        return reports > 0;
    }));
    QTest::keyClicks(&terminal, "hello");
    EXPECT_TRUE(shows("connected"));
    EXPECT_EQ(reports, 1);
}
