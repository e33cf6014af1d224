#pragma once

#include "oxa/programs/wizard/language_page.h"

namespace oxa {

// For JavaScript programs, which run on the board (Node.js) or in the browser.
class ProgramPageJavaScript final : public ProgramPageLanguage {
    Q_OBJECT

public:
    ProgramPageJavaScript(const Language &language, const QString &title_prefix);

    void initializePage() override;
    bool isComplete() const override;

    std::optional<Command> command() const override;
    Options options() const override;
    QString html_summary() const override;

private:
    void update_ui_state() override;
    void fill_versions(const ExecutableVersions::List &versions) override;
    bool is_browser() const;

    Widgets start_mode_widgets_;
};

} // namespace oxa
