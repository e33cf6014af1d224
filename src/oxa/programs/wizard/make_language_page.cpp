#include "oxa/programs/wizard/compiled_page.h"
#include "oxa/programs/wizard/java_page.h"
#include "oxa/programs/wizard/javascript_page.h"

namespace oxa {

namespace {

// Octave can open windows, but only the full image of the board supports a screen.
class ProgramPageOctave final : public ProgramPageLanguage {
public:
    using ProgramPageLanguage::ProgramPageLanguage;

    void initializePage() override {
        ProgramPageLanguage::initializePage();
        if (edited())
            return;
        options_.editor->append({"--silent"});
        if (!has_screen())
            options_.editor->append({"--no-window-system"});
    }

    std::optional<Command> command() const override {
        std::optional<Command> command = ProgramPageLanguage::command();
        if (has_screen())
            command->environment = QStringList{"DISPLAY=:0"};
        return command;
    }

private:
    bool has_screen() const { return program_wizard().context.board.image_version.flavor == "full"; }
};

} // namespace

ProgramPageLanguage *make_language_page(const Language &language, const QString &title_prefix) {
    const QString name = language.api_name;
    if (name == "c" || name == "delphi")
        return new ProgramPageCompiled(language, title_prefix);
    if (name == "java")
        return new ProgramPageJava(language, title_prefix);
    if (name == "javascript")
        return new ProgramPageJavaScript(language, title_prefix);
    if (name == "octave")
        return new ProgramPageOctave(language, title_prefix);
    return new ProgramPageLanguage(language, title_prefix);
}

} // namespace oxa
