#pragma once

#include <functional>

#include <QWidget>

#include "oxa/programs/archive/program_archive.h"

class QProgressBar;
class QPushButton;
class QTreeWidget;

namespace oxa {

// Programs to select from, a button that reads them anew, and one that does something with the selected ones.
class ProgramChooser final : public QWidget {
    Q_OBJECT

public:
    // read runs in a job. What it throws is shown under the title, as long as the session lives.
    ProgramChooser(const Session &session, QPushButton *action, const QString &error_title);

    void add_status_column(); // whether a program is "New" or "Existing" on the board
    void refresh(std::function<std::vector<ListedProgram>()> read);
    void set_refreshable(bool refreshable); // whether there is something to read

signals:
    void refresh_wanted();
    void refreshing_changed(bool refreshing);
    void chosen(const QStringList &identifiers); // for the action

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
