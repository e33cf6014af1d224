#pragma once

#include <vector>

#include <QString>
#include <QStringList>

#include "oxa/board/program.h"

namespace oxa {

// How a program of a language is started. The value that the user gives is kept in the program's option
// "<language>.<mode>", such as "python.script_file".
struct StartMode {
    // One of the program's files, one of what the wizard finds in them, anything else, or nothing: the web server runs
    // it.
    enum Input { file, find, text, none };
    const char *api_name, *display_name;
    Input input;
    const char *flag = ""; // for the interpreter, before the value

    bool is_web_interface() const { return input == none; }
};

// All that wizard, panes and probes know of a language stands in one row of a table.
struct Language {
    int id; // its row in the chooser
    const char *api_name, *display_name;
    const char *interpreter = "";   // its key among the versions of the board's programs; empty for compiled languages
    const char *version_title = ""; // "Python Version"
    const char *word;               // "The specified Python script will be executed."
    std::vector<StartMode> start_modes;
    const char *file_type = ""; // "Python Files (*.py)"
    QStringList file_endings = {};
    const char *options_title;      // "Python Options"
    const char *new_option;         // "Python option"
    const char *options_taker = ""; // "This list of options will be passed to the Python interpreter."
    const char *arguments_help;

    QString key(const QString &option) const { return QString(api_name) + '.' + option; }
    // The first one if what is stored with the program is unknown.
    const StartMode &start_mode(const ProgramOptions &options) const;
    int start_mode_index(const ProgramOptions &options) const;
};

const std::vector<Language> &all_languages();
const Language *find_language(const QString &api_name); // nothing for an unknown one
const Language *find_language(int id);
const Language *language_of(const ProgramOptions &options);

// The web server runs it, or the user's browser: there is neither a process nor a schedule.
bool has_program_start_mode_web_interface(const ProgramOptions &options);

} // namespace oxa
