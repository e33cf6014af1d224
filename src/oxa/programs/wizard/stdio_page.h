#pragma once

#include <QLineEdit>

#include "oxa/programs/page_form.h"
#include "oxa/programs/wizard/program_wizard.h"
#include "widgets/field_check.h"

class QVBoxLayout;

namespace oxa {

struct BoardChoice;

// Page for the redirection of a program's input and output.
class ProgramPageStdio final : public ProgramPage {
    Q_OBJECT

public:
    explicit ProgramPageStdio(const QString &title_prefix = {});

    void initializePage() override;
    bool isComplete() const override;
    std::vector<ProgramChange> changes() const override;

    struct Redirections {
        Redirection input, output, errors;
    };
    Redirections redirections() const;
    QStringList summary() const; // of input, output and errors, in this order

private:
    struct Stream {
        QComboBox *redirection = nullptr;
        QComboBox *file_choice = nullptr; // only one of file_choice and file_name is set
        QLineEdit *file_name = nullptr;
        Widgets file_widgets;
        std::vector<std::pair<int, QWidget *>> helps; // by kind of redirection
        FieldCheck *check = nullptr;

        QString file() const { return file_choice ? file_choice->currentText() : file_name->text(); }
        Redirection get() const;
        void set(const Redirection &redirection) const;
        void update_ui_state() const;
    };
    Stream add_stream(const QString &title, const QString &name, const std::pair<QString, QString> &label,
                      const std::vector<BoardChoice> &choices, const std::vector<std::pair<QString, QString>> &helps);

    QVBoxLayout *const layout_;
    Stream input_, output_, errors_;
};

} // namespace oxa
