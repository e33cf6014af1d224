#pragma once

#include <QCheckBox>
#include <QLineEdit>
#include <QSpinBox>

#include "oxa/programs/page_form.h"
#include "oxa/programs/wizard/program_wizard.h"
#include "widgets/field_check.h"

namespace oxa {

class ProgramPageSchedule final : public ProgramPage {
    Q_OBJECT

public:
    explicit ProgramPageSchedule(const QString &title_prefix = {});

    void initializePage() override;
    bool isComplete() const override { return fields_check_->is_complete(); }
    std::vector<ProgramChange> changes() const override;

    Schedule schedule() const;
    bool starts_once() const; // right after the upload, and never automatically
    QString html_summary() const;

private:
    void update_ui_state();

    PageForm form_;
    QComboBox *const start_mode_;
    QSpinBox *const interval_;
    QLineEdit *const fields_;
    QCheckBox *const continue_after_error_;
    Widgets interval_widgets_, fields_widgets_, continue_widgets_;
    std::vector<std::pair<int, QLabel *>> helps_; // by start mode
    FieldCheck *fields_check_;
};

} // namespace oxa
