#pragma once

#include <QCheckBox>
#include <QLineEdit>
#include <QPlainTextEdit>

#include "oxa/programs/page_form.h"
#include "oxa/programs/wizard/program_wizard.h"

namespace oxa {

// Page for the name, identifier, language and description of a program. Identifier and language are permanent.
class ProgramPageGeneral final : public ProgramPage {
    Q_OBJECT

public:
    explicit ProgramPageGeneral(const QString &title_prefix = {});

    void initializePage() override;
    bool isComplete() const override;
    std::vector<ProgramChange> changes() const override;

private:
    void update_ui_state();
    void auto_generate_identifier();
    void check_identifier();

    PageForm form_;
    QLineEdit *const name_;
    QCheckBox *const auto_generate_;
    QLineEdit *const identifier_;
    QComboBox *const language_;
    QPlainTextEdit *const description_;
    QLabel *language_label_;
    QWidget *octave_warning_;
    Widgets identifier_widgets_, language_widgets_;
    bool identifier_is_unique_ = true;
};

// Makes an identifier from name, with a number if it is taken. If all up to 9999 are taken, returns a taken one.
QString make_identifier(const QString &name, const QStringList &taken);

} // namespace oxa
