#pragma once

#include <QCheckBox>
#include <QLineEdit>

#include "oxa/programs/page_form.h"
#include "oxa/programs/wizard/program_wizard.h"
#include "widgets/field_check.h"

namespace oxa {

// Page for the interpreter, start mode and options of a program. Languages with further settings have derived pages.
class ProgramPageLanguage : public ProgramPage {
    Q_OBJECT

public:
    ProgramPageLanguage(const Language &language, const QString &title_prefix);

    void initializePage() override;
    bool isComplete() const override;

    const Language &language() const { return language_; }

    // Returns nullopt for programs that run in the web server or the browser: they have no process and no schedule.
    virtual std::optional<Command> command() const;
    using Options = std::vector<std::pair<QString, QVariant>>;
    virtual Options options() const; // to be stored with the program
    virtual QString html_summary() const;
    std::vector<ProgramChange> changes() const override;

protected:
    struct Mode { // input widgets for the value of a start mode
        const StartMode *mode;
        Widgets widgets;
        QComboBox *file = nullptr; // at most one of file and text is set
        QLineEdit *text = nullptr;
        QComboBox *type = nullptr; // filter for the offered files
        QLabel *error = nullptr;   // why the search for values failed

        QString value() const;
        void set_value(const QString &value) const;
    };

    // Derived pages add their rows in the constructor, and then call finish_form().
    struct DerivedPage {};
    ProgramPageLanguage(DerivedPage, const Language &language, const QString &title_prefix);
    void add_version_row();
    void add_start_modes();
    void add_advanced_options();
    void finish_form();

    virtual void update_ui_state();
    virtual void load(const KnownProgram &program); // fills the page with the program's settings
    const Mode &current_mode() const { return modes_[size_t(start_mode_->currentIndex())]; }
    bool is_web_interface() const { return current_mode().mode->is_web_interface(); }
    bool has_advanced_options() const { return advanced_->isChecked() && !is_web_interface(); }
    void offer_files(const Mode &mode);
    virtual void fill_versions(const ExecutableVersions::List &versions);
    void choose_executable(const QString &executable);
    virtual QString more_summary() const { return {}; } // inserted before the working directory
    static QString summary_line(const QString &title, const QString &value);

    const Language &language_;
    PageForm form_;
    Widgets version_widgets_, advanced_widgets_;
    QComboBox *version_ = nullptr; // the items' data are the executables; null for compiled languages
    QComboBox *start_mode_ = nullptr;
    std::vector<Mode> modes_;
    QLabel *url_ = nullptr;
    QCheckBox *advanced_ = nullptr;
    QComboBox *working_directory_ = nullptr;
    FieldCheck *directory_check_ = nullptr;
    PageForm::Items options_{};
};

ProgramPageLanguage *make_language_page(const Language &language, const QString &title_prefix);

QString get_program_url(const QString &identifier); // as served by the board's web server

} // namespace oxa
