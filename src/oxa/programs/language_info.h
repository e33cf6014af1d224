#pragma once

#include <QCheckBox>
#include <QPointer>

#include "oxa/programs/page_form.h"
#include "oxa/programs/program_wizard.h"

namespace oxa {

// How a program is started, as its information pane shows it. One class serves all languages.
class ProgramInfoLanguage final : public QWidget {
public:
    ProgramInfoLanguage(const Language &language, ExecutableVersions &versions, const BoardContext &board);

    using QWidget::show;
    void show(const KnownProgram &program); // again after each change

    struct Action {
        QString text; // of its button
        std::function<void()> run;
    };
    std::optional<Action> action(); // what the program shown can be told to do: "Compile"
    void close_all_dialogs();

private:
    // Rows that have nothing to say are hidden.
    using Row = Widgets;
    Row add_row(const QString &title, const QString &title_name, const QString &name);
    static void set_row(const Row &row, const std::optional<QString> &text);

    void add_start_modes();
    QCheckBox *add_switch(const QString &text, const QString &line_name, const QString &name);
    void update_ui_state();
    QString version_text() const;
    void compile();

    const Language &language_;
    const BoardContext &board_;
    std::optional<KnownProgram> program_;
    std::optional<ExecutableVersions::List> versions_; // once they are known

    PageForm form_;
    Row version_, start_mode_, url_, compile_from_source_, build_system_, class_path_;
    std::vector<Row> modes_; // of the language's start modes
    Widgets advanced_widgets_;
    QCheckBox *show_class_path_ = nullptr, *advanced_ = nullptr;
    Row working_directory_, options_, lazbuild_options_;
    QPointer<QWidget> compile_dialog_;
};

} // namespace oxa
