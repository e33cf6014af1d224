#pragma once

#include <utility>

#include <QTabWidget>

#include "oxa/board/script_runner.h"
#include "plugin_system/plugin_base.h"

namespace oxa {

struct ImageVersion {
    QString text;                     // e.g. "1.14 (full)"; empty until read
    std::pair<int, int> number{0, 0}; // 1.14
    QString flavor;                   // "full"
};

// Shared by all pages of the board's tab. Destroyed before them, so their destructors must not use it.
struct BoardContext {
    PluginBase &tab; // its device_info() describes the board
    const Session session;
    const ScriptRunner scripts{session};
    ImageVersion image_version; // read before any page gets the focus
};

// Shows a message box, unless the session has ended: the tab is then about to be removed.
void show_failure(const Session &session, const QString &title, const QString &text, QWidget *parent = nullptr);

// A page of the board's tab, or a subpage. Makes its requests in jobs with itself as the context (core/job.h), since
// the tab may be destroyed before the answer arrives, e.g. when the board restarts.
class OXATab : public QWidget {
public:
    explicit OXATab(const BoardContext &board) : board(board) {}

    virtual void tab_on_focus() = 0;  // the page is shown: start to update it
    virtual void tab_off_focus() = 0; // the page is hidden: stop making requests

protected:
    const BoardContext &board;
};

// Reduces the padding of the tabs, so that all of them fit into the default window.
void reduce_tab_padding(QTabWidget *pages);

// Passes the focus of a tab widget on to its current page. set_focus() tells whether the tab widget has it.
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
