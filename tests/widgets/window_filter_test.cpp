/*
 * Shows real windows while a filter built on the application object exists, then measures their
 * size and content. Each test creates the filter before its windows, so it is there for the first
 * show and outlives them.
 */
#include "widgets/window_filter.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QDialog>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QVBoxLayout>

TEST(WindowFilter, AdaptsTheInitialSizeToTheFontAndTheScreen) {
    const WindowFilter filter(qApp);
    const QSize screen = qApp->primaryScreen()->availableGeometry().size();
    const auto shown_size = [](const QSize &size, int font_height) {
        QWidget window;
        QFont font;
        font.setPixelSize(font_height);
        window.setFont(font);
        window.resize(size);
        window.show();
        const QSize first = window.size();
        // A second show must not scale again, or a window with the 26 pixel font would keep
        // growing.
        window.hide();
        window.show();
        EXPECT_EQ(window.size(), first) << "only the initial size is adapted";
        return first;
    };
    EXPECT_EQ(shown_size({400, 300}, 13), QSize(400, 300));
    // The font is twice 13 pixels high, yet exact doubling to 800 is not demanded, only growth
    // beyond 650.
    EXPECT_GT(shown_size({400, 300}, 26).width(), 650);
    const QSize largest = shown_size({4000, 3000}, 13);
    EXPECT_EQ(largest.width(), screen.width());
    EXPECT_LT(largest.height(), screen.height()) << "the window's frame needs space, too";
}

TEST(WindowFilter, AWindowThatIsTooLargeForTheScreenScrolls) {
    const WindowFilter filter(qApp);
    QDialog window;
    auto *rows = new QVBoxLayout(&window);
    for (int i = 0; i < 100; ++i)
        rows->addWidget(new QPushButton("Step"));
    auto *hidden = new QPushButton("Hidden");
    hidden->hide();
    rows->addWidget(hidden);
    window.show();
    const QSize screen = window.screen()->availableGeometry().size();
    EXPECT_LT(window.height(), screen.height());
    // Runs pending layout work, which must not enlarge the window again.
    QApplication::processEvents();
    EXPECT_LT(window.height(), screen.height());
    EXPECT_TRUE(window.findChild<QScrollArea *>()->verticalScrollBar()->isVisible());
    EXPECT_FALSE(window.findChild<QScrollArea *>()->horizontalScrollBar()->isVisible());
    // Index 99 is the last "Step" button. isVisible() is also true for a widget scrolled out of
    // view, so this checks that it is shown, while the explicitly hidden button must stay hidden.
    EXPECT_TRUE(rows->itemAt(99)->widget()->isVisible());
    EXPECT_FALSE(hidden->isVisible());
}
