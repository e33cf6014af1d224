#pragma once

#include <QGroupBox>
#include <QLineEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QScrollArea>

#include "oxa/programs/panes/files_info.h"
#include "oxa/programs/panes/language_info.h"
#include "oxa/programs/panes/logs_info.h"
#include "oxa/programs/panes/watched_program.h"

namespace oxa {

// Pane with everything about one program, and buttons to control and edit it.
class ProgramInfoMain final : public QWidget {
public:
    ProgramInfoMain(const BoardContext &board, ExecutableVersions &versions, WatchedProgram &program);

protected:
    void showEvent(QShowEvent *event) override;

private:
    struct Group {
        QGroupBox *box;
        PageForm form{box};

        void add(QWidget *widget) const;
        void add(const QList<QPushButton *> &buttons) const;
    };
    static Group make_group(const QString &title, const QString &name);
    void add_general(QLayout *layout);
    void add_status(QLayout *layout);
    void add_listings(QLayout *layout);
    void add_language(QLayout *layout);
    void add_arguments(QLayout *layout);
    void add_stdio(QLayout *layout);
    void add_schedule(QLayout *layout);

    using Text = std::optional<QString>; // nullopt hides the row
    void add_text(Group &group, const QString &title, const QString &title_name, const QString &name,
                  std::function<Text()> text);
    QPushButton *make_button(const QString &text, const QString &name, std::function<void()> on_click);
    QPushButton *make_edit_button(const QString &name, int page_id, std::function<ProgramPage *()> make_page);

    bool is_refreshing() const;
    void update_ui_state();

    void open_wizard(ProgramWizard *wizard, std::function<void(int result)> on_finished);
    void upload_files();
    void download(const QString &kind, const QString &directory, const std::vector<Download> &files);
    void act(const QString &title, const QString &failure, std::function<void()> f); // runs f in a job
    void send_line();

    const BoardContext &board_;
    ExecutableVersions &versions_;
    WatchedProgram &watched_;
    const KnownProgram &program_;                // as last read
    const std::optional<ProgramStatus> &status_; // nullopt until read
    bool shown_before_ = false, wizard_open_ = false;
    QString upload_directory_;

    QProgressBar *const progress_;
    QPushButton *const refresh_;
    QScrollArea *const scroll_area_;
    std::vector<std::pair<Widgets, std::function<Text()>>> texts_;
    std::vector<QPushButton *> edit_buttons_;
    std::vector<QWidget *> process_groups_; // hidden for programs without a process
    QWidget *status_group_;
    QPushButton *start_, *exit_, *kill_, *continue_;
    ProgramInfoLogs *logs_;
    ProgramInfoFiles *files_;
    ProgramInfoLanguage *language_ = nullptr; // null for an unknown language
    QPushButton *language_action_;
    QCheckBox *show_environment_;
    Widgets input_widgets_;
    QLineEdit *input_;
    QPushButton *send_line_;
};

} // namespace oxa
