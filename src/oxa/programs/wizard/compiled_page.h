#pragma once

#include "oxa/programs/wizard/language_page.h"

namespace oxa {

// For C/C++ and Delphi/Lazarus programs, which can also be compiled on the board.
class ProgramPageCompiled final : public ProgramPageLanguage {
    Q_OBJECT

public:
    ProgramPageCompiled(const Language &language, const QString &title_prefix);

    void initializePage() override;
    bool isComplete() const override;

    std::optional<Command> command() const override;
    Options options() const override;
    QString html_summary() const override;

    // A build script, and its arguments after the working directory. build() returns nullopt if the program isn't to be
    // compiled.
    struct Build {
        QString script;
        QStringList arguments;
    };
    std::optional<Build> build() const;

private:
    void add_build_system();
    void update_ui_state() override;
    void load(const KnownProgram &program) override;
    bool is_delphi() const { return build_system_ != nullptr; }
    bool uses_lazbuild() const { return is_delphi() && build_system_->currentIndex() == 1; }

    QCheckBox *const compile_;
    QLabel *help_new_ = nullptr, *help_edit_ = nullptr;
    QComboBox *build_system_ = nullptr; // Delphi only
    Widgets build_system_widgets_, fpcmake_help_, lazbuild_help_;
    FieldCheck *build_system_check_ = nullptr;
    bool lazbuild_available_ = false;
    PageForm::Items make_options_, lazbuild_options_{};
};

} // namespace oxa
