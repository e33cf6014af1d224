#pragma once

#include <QCheckBox>
#include <QPointer>

#include "oxa/programs/page_form.h"
#include "oxa/programs/wizard/program_wizard.h"

namespace oxa {

class CompileDialog;

// The part of a program's pane that shows how it is started. Used for all languages.
class ProgramInfoLanguage final : public QWidget {
public:
    ProgramInfoLanguage(const Language &language, ExecutableVersions &versions, const BoardContext &board);

    using QWidget::show;
    void show(const KnownProgram &program); // call it again after each change

    struct Action {
        QString text; // of its button
        std::function<void()> run;
    };
    std::optional<Action> action(); // "Compile", or nullopt if the program isn't compiled on the board

private:
    Widgets add_row(const QString &title, const QString &name, const QString &title_name = {});
    QCheckBox *add_switch(const QString &text, const QString &name, const QString &line_name);
    void update_ui_state();
    QString version_text() const;
    bool is(const char *language) const { return language_.api_name == QString(language); }
    bool is_compiled() const { return !version_.size(); }

    const Language &language_;
    const BoardContext &board_;
    std::optional<KnownProgram> program_;
    std::optional<ExecutableVersions::List> versions_; // nullopt until known

    PageForm form_;
    Widgets version_, start_mode_, compile_from_source_, build_system_, class_path_, working_directory_, options_,
        lazbuild_options_;       // empty if the language doesn't have them
    std::vector<Widgets> modes_; // the value of each start mode
    Widgets advanced_widgets_;
    QCheckBox *show_class_path_ = nullptr, *show_advanced_options_;
    QPointer<CompileDialog> compile_dialog_;
};

} // namespace oxa
