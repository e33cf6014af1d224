#include "oxa/programs/languages.h"

#include <algorithm>

namespace oxa {

const std::vector<Language> &all_languages() {
    const StartMode script{"script_file", "Script File", StartMode::file},
        web{"web_interface", "Web Interface", StartMode::none};
    const StartMode compiled{"executable", "Executable", StartMode::text},
        dotnet{"executable", "Executable", StartMode::file};
    const auto command = [](const char *flag) { return StartMode{"command", "Command", StartMode::text, flag}; };

    static const std::vector<Language> LANGUAGES{
        {.id = 2,
         .api_name = "c",
         .display_name = "C/C++",
         .word = "C/C++",
         .start_modes = {compiled},
         .options_title = "Make Options",
         .new_option = "Make option",
         .arguments_help = "This list of arguments will be passed to the main() function."},
        {.id = 3,
         .api_name = "csharp",
         .display_name = "C#",
         .interpreter = "mono",
         .version_title = "Mono Version",
         .word = ".NET",
         .start_modes = {dotnet},
         .file_type = ".NET Executables (*.exe)",
         .file_endings = {".exe"},
         .options_title = "Mono Options",
         .new_option = "Mono option",
         .options_taker = "the Mono JIT compiler",
         .arguments_help = "This list of arguments will be passed to the Main() method."},
        {.id = 4,
         .api_name = "delphi",
         .display_name = "Delphi/Lazarus",
         .word = "Delphi/Lazarus",
         .start_modes = {compiled},
         .options_title = "Make Options",
         .new_option = "Make option",
         .arguments_help = "This list of arguments will be available as ParamStr array."},
        {.id = 5,
         .api_name = "java",
         .display_name = "Java",
         .interpreter = "java",
         .version_title = "Java Version",
         .word = "Java",
         .start_modes = {{"main_class", "Main Class", StartMode::find},
                         {"jar_file", "JAR File", StartMode::file, "-jar"}},
         .file_type = "JAR Files (*.jar)",
         .file_endings = {".jar"},
         .options_title = "JVM Options",
         .new_option = "JVM option",
         .options_taker = "the Java virtual machine (JVM)",
         .arguments_help = "This list of arguments will be passed to the main() method."},
        {.id = 6,
         .api_name = "javascript",
         .display_name = "JavaScript",
         .interpreter = "nodejs",
         .version_title = "JavaScript Flavor",
         .word = "Node.js",
         .start_modes = {script, command("-e")},
         .file_type = "Node.js Files (*.js)",
         .file_endings = {".js"},
         .options_title = "Node.js Options",
         .new_option = "Node.js option",
         .options_taker = "Node.js",
         .arguments_help = "This list of arguments will be available as process.argv array."},
        {.id = 7,
         .api_name = "octave",
         .display_name = "Octave",
         .interpreter = "octave",
         .version_title = "Octave Version",
         .word = "Octave",
         .start_modes = {script},
         .file_type = "Octave Files (*.m)",
         .file_endings = {".m"},
         .options_title = "Octave Options",
         .new_option = "Octave option",
         .options_taker = "the Octave interpreter",
         .arguments_help = "This list of arguments can be accessed by calling argv()."},
        {.id = 8,
         .api_name = "perl",
         .display_name = "Perl",
         .interpreter = "perl",
         .version_title = "Perl Version",
         .word = "Perl",
         .start_modes = {script, command("-e")},
         .file_type = "Perl Files (*.pl)",
         .file_endings = {".pl"},
         .options_title = "Perl Options",
         .new_option = "Perl option",
         .options_taker = "the Perl interpreter",
         .arguments_help = "This list of arguments will be available as @ARGV array."},
        {.id = 9,
         .api_name = "php",
         .display_name = "PHP",
         .interpreter = "php",
         .version_title = "PHP Version",
         .word = "PHP",
         .start_modes = {script, command("-r"), web},
         .file_type = "PHP Files (*.php, *.php[2-5])",
         .file_endings = {".php", ".php2", ".php3", ".php4", ".php5"},
         .options_title = "PHP Options",
         .new_option = "PHP option",
         .options_taker = "the PHP interpreter",
         .arguments_help = "This list of arguments will be available as $argv array."},
        {.id = 10,
         .api_name = "python",
         .display_name = "Python",
         .interpreter = "python",
         .version_title = "Python Version",
         .word = "Python",
         .start_modes = {script, {"module_name", "Module Name", StartMode::text, "-m"}, command("-c"), web},
         .file_type = "Python Files (*.py)",
         .file_endings = {".py"},
         .options_title = "Python Options",
         .new_option = "Python option",
         .options_taker = "the Python interpreter",
         .arguments_help = "This list of arguments will be available as sys.argv list."},
        {.id = 11,
         .api_name = "ruby",
         .display_name = "Ruby",
         .interpreter = "ruby",
         .version_title = "Ruby Version",
         .word = "Ruby",
         .start_modes = {script, command("-e")},
         .file_type = "Ruby Files (*.rb)",
         .file_endings = {".rb"},
         .options_title = "Ruby Options",
         .new_option = "Ruby option",
         .options_taker = "the Ruby interpreter",
         .arguments_help = "This list of arguments will be available as ARGV array."},
        {.id = 12,
         .api_name = "shell",
         .display_name = "Shell",
         .interpreter = "shell",
         .version_title = "Shell Version",
         .word = "Shell",
         .start_modes = {script, command("-c")},
         .file_type = "Shell Files (*.sh, *.bash)",
         .file_endings = {".sh", ".bash"},
         .options_title = "Shell Options",
         .new_option = "Shell option",
         .options_taker = "the Shell",
         .arguments_help = "This list of arguments will be available as $1 to $n."},
        {.id = 13,
         .api_name = "vbnet",
         .display_name = "Visual Basic .NET",
         .interpreter = "mono",
         .version_title = "Mono Version",
         .word = ".NET",
         .start_modes = {dotnet},
         .file_type = ".NET Executables (*.exe)",
         .file_endings = {".exe"},
         .options_title = "Mono Options",
         .new_option = "Mono option",
         .options_taker = "the Mono JIT compiler",
         .arguments_help = "This list of arguments can be accessed by calling Environment.GetCommandLineArgs()"},
    };
    return LANGUAGES;
}

template <class Predicate> static const Language *find_language_if(Predicate predicate) {
    const auto language = std::ranges::find_if(all_languages(), predicate);
    return language == all_languages().end() ? nullptr : &*language;
}

const Language *find_language(const QString &api_name) {
    return find_language_if([&](const Language &language) { return language.api_name == api_name; });
}

const Language *find_language(int id) {
    return find_language_if([&](const Language &language) { return language.id == id; });
}

const Language *language_of(const ProgramOptions &options) {
    return find_language(options.text("language"));
}

int Language::start_mode_index(const ProgramOptions &options) const {
    const QString stored = options.text(key("start_mode"));
    const auto mode =
        std::ranges::find_if(start_modes, [&](const StartMode &known) { return known.api_name == stored; });
    return mode == start_modes.end() ? 0 : int(mode - start_modes.begin());
}

const StartMode &Language::start_mode(const ProgramOptions &options) const {
    return start_modes[size_t(start_mode_index(options))];
}

bool has_program_start_mode_web_interface(const ProgramOptions &options) {
    const Language *language = language_of(options);
    if (!language)
        return false;
    if (language->api_name == QString("javascript"))
        return options.text("javascript.flavor") != "nodejs"; // the user's browser runs it
    return language->start_mode(options).is_web_interface();
}

} // namespace oxa
