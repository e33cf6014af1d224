#include "tests/support/soon.h"
#include "widgets/long_tab_widget.h"

#include <gtest/gtest.h>

#include <QLabel>
#include <QTest>

namespace {

constexpr int TABS = 60, LAST = TABS - 1;
constexpr auto LEFT = QTabBar::LeftSide, RIGHT = QTabBar::RightSide;

class LongTabWidgetTest : public testing::Test {
protected:
    LongTabWidgetTest() {
        tabs.resize(500, 100);
        tabs.addTab(new QWidget, "First");
        tabs.show();
        EXPECT_TRUE(QTest::qWaitForWindowExposed(&tabs));
    }

    void add_tabs() {
        while (tabs.count() < TABS) {
            const int index = tabs.addTab(new QWidget, "Another");
            for (const auto side : {LEFT, RIGHT})
                tabs.set_tab_button(index, side, [this] { return make_button(); });
        }
    }
    QWidget *make_button() {
        ++made;
        auto *button = new QLabel;
        button->setFixedSize(16, 16);
        return button;
    }

    LongTabWidget tabs;
    QTabBar &bar = *tabs.tabBar();
    int made = 0;
};

} // namespace

TEST_F(LongTabWidgetTest, CreatesButtonsWhenTheirTabComesIntoView) {
    add_tabs();
    EXPECT_TRUE(bar.tabButton(1, LEFT));
    EXPECT_LT(made, TABS / 2);
    tabs.set_tab_button(LAST, RIGHT, nullptr);
    bar.moveTab(LAST, LAST - 1);
    ASSERT_FALSE(bar.tabButton(LAST - 1, LEFT));

    tabs.setCurrentIndex(LAST - 1);
    EXPECT_TRUE(soon([&] { return bar.tabButton(LAST - 1, LEFT) && bar.tabButton(LAST, RIGHT); }));
    EXPECT_FALSE(bar.tabButton(LAST - 1, RIGHT)) << "it was removed";
    EXPECT_EQ(bar.tabRect(LAST).size(), bar.tabRect(TABS / 2).size()) << "there is space for the waiting buttons";
    EXPECT_FALSE(bar.tabButton(TABS / 2, LEFT));
}

TEST_F(LongTabWidgetTest, ShowsManyNewTabsTogether) {
    const int width = bar.width();
    tabs.show_new_tabs(false);
    add_tabs();
    EXPECT_FALSE(bar.isTabVisible(LAST));
    EXPECT_EQ(made, 0);
    tabs.show_new_tabs(true);
    EXPECT_TRUE(bar.isTabVisible(LAST));
    EXPECT_TRUE(soon([&] { return bar.width() > width && bar.tabButton(1, LEFT); }));
}
