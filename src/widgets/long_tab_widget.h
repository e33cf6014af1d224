#pragma once

#include <functional>

#include <QTabBar>
#include <QTabWidget>

// A tab widget that stays fast with a thousand tabs. Qt's tab bar lays out all tabs whenever one is added, removed or
// gets a button, and measures every text and places every button each time. This one measures each text only once, and
// creates a tab's buttons when the tab comes into view.
class LongTabWidget : public QTabWidget {
public:
    LongTabWidget();

    // Makes a button of the size of a small icon. An empty function removes the tab's button.
    using MakeButton = std::function<QWidget *()>;
    void set_tab_button(int index, QTabBar::ButtonPosition side, const MakeButton &make);

    // false hides all tabs that are added until the next call with true, so that many new tabs cause only one layout.
    void show_new_tabs(bool show);
};
