#pragma once

#include <QCheckBox>

#include "oxa/programs/page_form.h"
#include "oxa/programs/wizard/program_wizard.h"
#include "widgets/field_check.h"

namespace oxa {

// Page for the user's arguments and environment variables, in addition to those from the language's settings.
class ProgramPageArguments final : public ProgramPage {
    Q_OBJECT

public:
    explicit ProgramPageArguments(const QString &title_prefix = {});

    void initializePage() override;
    bool isComplete() const override { return environment_check_->is_complete(); }
    std::vector<ProgramChange> changes() const override;

    QStringList get_arguments() const { return arguments_.editor->texts(); }
    QStringList get_environment() const; // e.g. "LANG=en_US.UTF-8"

private:
    PageForm form_;
    PageForm::Items arguments_, environment_;
    QCheckBox *const show_environment_;
    FieldCheck *environment_check_;
};

} // namespace oxa
