#pragma once

#include <functional>

#include <QTabBar>
#include <QTabWidget>

// A tab widget for a thousand tabs. Qt's tab bar lays out all tabs whenever one comes, goes or gets a button, for which
// it measures each text and places each button. This one measures a text once, and makes a tab's buttons when the tab
// comes into view.
class LongTabWidget : public QTabWidget {
public:
    LongTabWidget();

    // A button of the size of a small icon. Without a function the tab loses the one that it has.
    using MakeButton = std::function<QWidget *()>;
    void set_tab_button(int index, QTabBar::ButtonPosition side, const MakeButton &make);

    // New tabs can stay out of the bar until all of a burst are there. Then nothing is laid out or painted for each.
    void show_new_tabs(bool show);
};
