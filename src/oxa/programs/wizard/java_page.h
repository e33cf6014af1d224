#pragma once

#include "oxa/programs/wizard/language_page.h"

class QListWidget;

namespace oxa {

// For Java programs, which also need a class path and a main class.
class ProgramPageJava final : public ProgramPageLanguage {
    Q_OBJECT

public:
    ProgramPageJava(const Language &language, const QString &title_prefix);

    void initializePage() override;

    std::optional<Command> command() const override;
    Options options() const override;

private:
    void update_ui_state() override;
    void load(const KnownProgram &program) override;
    QString more_summary() const override;

    QString bin_directory() const;
    void fill_class_path();
    void add_class_path_entry();
    void search_uploads();
    void search_board();
    template <class F> void search(F function);

    const Mode &main_class() const { return modes_.front(); }

    QListWidget *const class_path_list_;
    PageForm::Items class_path_;
    QStringList class_path_candidates_;
    QCheckBox *const show_class_path_;
};

} // namespace oxa
