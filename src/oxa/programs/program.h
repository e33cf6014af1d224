#pragma once

#include <stop_token>

#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QStackedWidget>
#include <QTreeWidget>

#include "oxa/oxa_tab.h"
#include "oxa/programs/executable_versions.h"

namespace oxa {

class ProgramPlace;
struct KnownProgram;

// Page with the user's programs on the board.
class OXATabProgram final : public OXATab {
    Q_OBJECT

public:
    explicit OXATabProgram(const BoardContext &board);

    void tab_on_focus() override;
    void tab_off_focus() override {}

private:
    void refresh_program_tree(const QString &selected = {}); // identifier to select; the first one by default
    void show_new_program_wizard();
    void purge_selected_program();

    void read_status();                                     // of all programs
    ProgramPlace *add_program(const KnownProgram &program); // as the last row
    ProgramPlace *place(int row) const;
    ProgramPlace *selected_place() const;   // null if there is none
    void show_program(ProgramPlace *place); // updates its row
    void update_ui_state();

    ExecutableVersions versions_;
    QTreeWidget *const tree_;
    QProgressBar *const progress_;
    QPushButton *const refresh_, *const new_, *const delete_;
    QStackedWidget *const stack_; // the help text, followed by a place for each row of the tree
    QLabel *const help_;
    std::stop_source status_job_;
    bool seen_before_ = false, refreshing_ = false, deleting_ = false;
};

} // namespace oxa
