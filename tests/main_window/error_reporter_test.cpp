#include "main_window/error_reporter_window.h"

#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QFileDialog>
#include <QLabel>
#include <QMessageBox>
#include <QTextBrowser>
#include <QtTest>

namespace {

QString shown_report(const ErrorReporter &window) {
    return window.findChild<QTextBrowser *>()->toPlainText();
}

QString shown_hint(const ErrorReporter &window) {
    return window.findChildren<QLabel *>()[1]->text().section("the robustness of Quorb Viewer.", 1);
}

void click(const QWidget &window, const QString &text) {
    for (auto *button : window.findChildren<QAbstractButton *>())
        if (button->text() == text)
            return button->click();
    FAIL() << "no button " << text.toStdString();
}

} // namespace

TEST(ErrorReporter, TheHintEndsAtTheFirstMark) {
    const struct {
        const char *input, *hint, *report;
    } cases[] = {
        {"", "", "An unknown error occurred!"},
        {"just <text> & more\nlines", "", "just <text> & more\nlines"},
        {"update!!!header\nwow!!!", "update", "header\nwow!!!"},
        {"!!!The following error is fatal. Exiting now.\n\n  _ZN4Plot4drawEi (plot.cpp:1)", "",
         "The following error is fatal. Exiting now.\n\n  Plot::draw(int) (plot.cpp:1)"},
    };
    for (const auto &[input, hint, report] : cases) {
        const ErrorReporter window(input);
        EXPECT_EQ(shown_hint(window), hint);
        EXPECT_EQ(shown_report(window), report);
    }
}

TEST(ErrorReporter, TheExitCodeTellsTheUsersChoice) {
    qApp->setQuitOnLastWindowClosed(false);
    for (const auto &[button, again, code] : {std::tuple("Close", true, 1),
                                              {"Close", false, 0},
                                              {"Close and Exit Quorb Viewer", false, 2},
                                              {"Close and Exit Quorb Viewer", true, 3}}) {
        ErrorReporter window("!!!report");
        window.show();
        window.findChild<QCheckBox *>()->setChecked(again);
        QTimer::singleShot(0, &window, [&, button = button] { click(window, button); });
        EXPECT_EQ(qApp->exec(), code);
    }
}

TEST(ErrorReporter, TheSavedFileHoldsThePlainReport) {
    const QTemporaryDir directory;
    const QString path = directory.filePath("report.txt");
    ErrorReporter window("hint!!!a <b> & c\nd\n");
    window.show();
    QTimer::singleShot(0, &window, [&] {
        auto *dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
        ASSERT_TRUE(dialog);
        EXPECT_TRUE(QRegularExpression("/quorbv_error_report_\\d{4}-\\d\\d-\\d\\d_\\d\\d-\\d\\d-\\d\\d\\.txt$")
                        .match(dialog->selectedFiles().value(0))
                        .hasMatch());
        dialog->selectFile(path);
        static_cast<QDialog *>(dialog)->accept();
    });
    click(window, "Save Report To File");
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll(), "a <b> & c\nd\n");
}

TEST(ErrorReporter, TellsAboveItselfIfSavingFails) {
    ErrorReporter window("!!!report");
    window.show();
    QTimer::singleShot(0, &window, [] {
        auto *dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
        ASSERT_TRUE(dialog);
        dialog->selectFile("/dev/null/report.txt");
        static_cast<QDialog *>(dialog)->accept();
    });
    click(window, "Save Report To File");
    EXPECT_TRUE(window.findChild<QMessageBox *>());
}
