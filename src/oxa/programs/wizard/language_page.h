#pragma once

#include <QCheckBox>
#include <QLineEdit>

#include "oxa/programs/page_form.h"
#include "oxa/programs/wizard/program_wizard.h"
#include "widgets/field_check.h"

namespace oxa {

// How a program is started: with which interpreter, in which way, with which options. One class serves all languages;
// those that have more to ask are derived from it.
class ProgramPageLanguage : public ProgramPage {
    Q_OBJECT

public:
    ProgramPageLanguage(const Language &language, const QString &title_prefix);

    void initializePage() override;
    bool isComplete() const override;

    const Language &language() const { return language_; }

    // Nothing for programs that the web server or the user's browser runs: they have no process and no schedule.
    virtual std::optional<Command> command() const;
    using Options = std::vector<std::pair<QString, QVariant>>;
    virtual Options options() const; // as they are stored with the program
    virtual QString html_summary() const;
    std::vector<ProgramChange> changes() const override;

protected:
    // For derived pages: they add their rows in the constructor and call finish_form() after that.
    struct Mode { // what the user gives in a start mode
        const StartMode *mode;
        Widgets widgets;
        QComboBox *file = nullptr; // one of these two, or none
        QLineEdit *text = nullptr;
        QComboBox *type = nullptr; // which files are offered
        QLabel *error = nullptr;   // why nothing was found to be offered

        QString value() const;
        void set_value(const QString &value) const;
    };

    struct DerivedPage {};
    ProgramPageLanguage(DerivedPage, const Language &language, const QString &title_prefix);
    void add_version_row();
    void add_start_modes();
    void add_advanced_options();
    void finish_form();

    virtual void update_ui_state();
    virtual void load(const KnownProgram &program); // what is stored with it
    const Mode &current_mode() const { return modes_[size_t(start_mode_->currentIndex())]; }
    bool is_web_interface() const { return current_mode().mode->is_web_interface(); }
    bool has_advanced_options() const { return advanced_->isChecked() && !is_web_interface(); }
    void offer_files(const Mode &mode);
    virtual void fill_versions(const ExecutableVersions::List &versions);
    void choose_executable(const QString &executable);
    virtual QString more_summary() const { return {}; } // between the start mode and the working directory
    static QString summary_line(const QString &title, const QString &value);

    const Language &language_;
    PageForm form_;
    Widgets version_widgets_, advanced_widgets_;
    QComboBox *version_ = nullptr; // its items have the executables as their data; none for compiled languages
    QComboBox *start_mode_ = nullptr;
    std::vector<Mode> modes_;
    QLabel *url_ = nullptr;
    QCheckBox *advanced_ = nullptr;
    QComboBox *working_directory_ = nullptr;
    FieldCheck *directory_check_ = nullptr;
    PageForm::Items options_{};
};

ProgramPageLanguage *make_language_page(const Language &language, const QString &title_prefix);

QString get_program_url(const QString &identifier); // of what the board's web server runs

} // namespace oxa
