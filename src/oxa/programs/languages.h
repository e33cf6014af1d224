#pragma once

#include <vector>

#include <QString>
#include <QStringList>

#include "oxa/board/program.h"

namespace oxa {

// One way to start the programs of a language. The value that the user enters for it is stored in the program's option
// "<language>.<mode>", e.g. "python.script_file".
struct StartMode {
    // What the value is: one of the program's files, something that the wizard finds in them, or any text. There is
    // none if the web server runs the program.
    enum Input { file, find, text, none };
    const char *api_name, *display_name;
    Input input;
    const char *flag = ""; // passed to the interpreter before the value

    bool is_web_interface() const { return input == none; }
};

// Everything that the wizards, panes and version probes need to know about a language.
struct Language {
    int id; // index in the language chooser of the wizard
    const char *api_name, *display_name;
    const char *interpreter = "";   // name in ExecutableVersions; empty for compiled languages
    const char *version_title = ""; // "Python Version"
    const char *word;               // as in "The specified Python script will be executed."
    std::vector<StartMode> start_modes;
    const char *file_type = ""; // "Python Files (*.py)"
    QStringList file_endings = {};
    const char *options_title;      // "Python Options"
    const char *new_option;         // "Python option"
    const char *options_taker = ""; // as in "This list of options will be passed to the Python interpreter."
    const char *arguments_help;

    QString key(const QString &option) const { return QString(api_name) + '.' + option; }
    // These return the first start mode if the program's is missing or unknown.
    const StartMode &start_mode(const ProgramOptions &options) const;
    int start_mode_index(const ProgramOptions &options) const;
};

const std::vector<Language> &all_languages();
const Language *find_language(const QString &api_name); // null if unknown
const Language *find_language(int id);
const Language *language_of(const ProgramOptions &options);

// Returns whether the web server or the user's browser runs the program. It then has no process and no schedule.
bool has_program_start_mode_web_interface(const ProgramOptions &options);

} // namespace oxa
