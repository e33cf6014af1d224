#pragma once

#include <utility>

#include <QTabWidget>

#include "oxa/board/script_runner.h"
#include "plugin_system/plugin_base.h"

namespace oxa {

struct ImageVersion {
    QString text;                     // "1.14 (full)"; empty while it isn't known
    std::pair<int, int> number{0, 0}; // 1.14
    QString flavor;                   // "full"
};

// What all pages of the board's tab work with. It outlives them.
struct BoardContext {
    PluginBase &tab; // its device_info() is the board's record
    const Session session;
    const ScriptRunner scripts{session};
    ImageVersion image_version; // known before a page gets the focus
};

// In a message box, unless it has failed because the session has ended: the tab goes with it.
void show_failure(const Session &session, const QString &title, const QString &text);

// A page of the board's tab, or a page within one. Whatever it asks of the board it asks in jobs with itself as their
// context (core/job.h): the tab may be gone before the answer, when the board restarts.
class OXATab : public QWidget {
public:
    explicit OXATab(const BoardContext &board) : board(board) {}

    virtual void tab_on_focus() = 0;  // it is seen from now on: begin to follow the board
    virtual void tab_off_focus() = 0; // nobody sees it any more: let the board rest

protected:
    const BoardContext &board;
};

// Leaves less space beside the titles of many pages, so that the default window shows all of them.
void bring_titles_together(QTabWidget *pages);

// Tells the pages of a tab widget which of them is seen, as long as the tab widget itself is.
class FocusRouter final : public QObject {
public:
    explicit FocusRouter(QTabWidget *pages);

    void add_page(OXATab *page, const QString &title);
    void set_focus(bool focused);

private:
    void update();

    QTabWidget *const pages_;
    QPointer<QWidget> seen_;
    bool focused_ = false;
};

} // namespace oxa
