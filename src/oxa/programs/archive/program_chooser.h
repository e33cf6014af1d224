#pragma once

#include <functional>

#include <QWidget>

#include "oxa/programs/archive/program_archive.h"

class QProgressBar;
class QPushButton;
class QTreeWidget;

namespace oxa {

// A list of programs with a button to refresh it, and one for an action on the selected programs.
class ProgramChooser final : public QWidget {
    Q_OBJECT

public:
    ProgramChooser(const Session &session, QPushButton *action, const QString &error_title);

    void add_status_column(); // shows whether a program is "New" or "Existing" on the board
    // read runs in a job. Its exceptions are shown in a message box with error_title, unless the session has ended.
    void refresh(std::function<std::vector<ListedProgram>()> read);
    void set_refreshable(bool refreshable); // false while there is nothing to read

signals:
    void refresh_wanted();
    void refreshing_changed(bool refreshing);
    void chosen(const QStringList &identifiers); // the action button was clicked

private:
    void show_programs(std::vector<ListedProgram> programs);
    void set_refreshing(bool refreshing);
    void update_buttons();
    QStringList selected_identifiers() const;

    const Session session_;
    const QString error_title_;
    QTreeWidget *const tree_;
    QProgressBar *const busy_;
    QPushButton *const refresh_, *const action_;
    bool refreshing_ = false, refreshable_ = true;
};

} // namespace oxa
