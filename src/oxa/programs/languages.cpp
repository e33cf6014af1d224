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
        {2,
         "c",
         "C/C++",
         "",
         "",
         "C/C++",
         {compiled},
         "",
         {},
         "Make Options",
         "Make option",
         "",
         "This list of arguments will be passed to the main() function."},
        {3,
         "csharp",
         "C#",
         "mono",
         "Mono Version",
         ".NET",
         {dotnet},
         ".NET Executables (*.exe)",
         {".exe"},
         "Mono Options",
         "Mono option",
         "the Mono JIT compiler",
         "This list of arguments will be passed to the Main() method."},
        {4,
         "delphi",
         "Delphi/Lazarus",
         "",
         "",
         "Delphi/Lazarus",
         {compiled},
         "",
         {},
         "Make Options",
         "Make option",
         "",
         "This list of arguments will be available as ParamStr array."},
        {5,
         "java",
         "Java",
         "java",
         "Java Version",
         "Java",
         {{"main_class", "Main Class", StartMode::find}, {"jar_file", "JAR File", StartMode::file, "-jar"}},
         "JAR Files (*.jar)",
         {".jar"},
         "JVM Options",
         "JVM option",
         "the Java virtual machine (JVM)",
         "This list of arguments will be passed to the main() method."},
        {6,
         "javascript",
         "JavaScript",
         "nodejs",
         "JavaScript Flavor",
         "Node.js",
         {script, command("-e")},
         "Node.js Files (*.js)",
         {".js"},
         "Node.js Options",
         "Node.js option",
         "Node.js",
         "This list of arguments will be available as process.argv array."},
        {7,
         "octave",
         "Octave",
         "octave",
         "Octave Version",
         "Octave",
         {script},
         "Octave Files (*.m)",
         {".m"},
         "Octave Options",
         "Octave option",
         "the Octave interpreter",
         "This list of arguments can be accessed by calling argv()."},
        {8,
         "perl",
         "Perl",
         "perl",
         "Perl Version",
         "Perl",
         {script, command("-e")},
         "Perl Files (*.pl)",
         {".pl"},
         "Perl Options",
         "Perl option",
         "the Perl interpreter",
         "This list of arguments will be available as @ARGV array."},
        {9,
         "php",
         "PHP",
         "php",
         "PHP Version",
         "PHP",
         {script, command("-r"), web},
         "PHP Files (*.php, *.php[2-5])",
         {".php", ".php2", ".php3", ".php4", ".php5"},
         "PHP Options",
         "PHP option",
         "the PHP interpreter",
         "This list of arguments will be available as $argv array."},
        {10,
         "python",
         "Python",
         "python",
         "Python Version",
         "Python",
         {script, {"module_name", "Module Name", StartMode::text, "-m"}, command("-c"), web},
         "Python Files (*.py)",
         {".py"},
         "Python Options",
         "Python option",
         "the Python interpreter",
         "This list of arguments will be available as sys.argv list."},
        {11,
         "ruby",
         "Ruby",
         "ruby",
         "Ruby Version",
         "Ruby",
         {script, command("-e")},
         "Ruby Files (*.rb)",
         {".rb"},
         "Ruby Options",
         "Ruby option",
         "the Ruby interpreter",
         "This list of arguments will be available as ARGV array."},
        {12,
         "shell",
         "Shell",
         "shell",
         "Shell Version",
         "Shell",
         {script, command("-c")},
         "Shell Files (*.sh, *.bash)",
         {".sh", ".bash"},
         "Shell Options",
         "Shell option",
         "the Shell",
         "This list of arguments will be available as $1 to $n."},
        {13,
         "vbnet",
         "Visual Basic .NET",
         "mono",
         "Mono Version",
         ".NET",
         {dotnet},
         ".NET Executables (*.exe)",
         {".exe"},
         "Mono Options",
         "Mono option",
         "the Mono JIT compiler",
         "This list of arguments can be accessed by calling Environment.GetCommandLineArgs()"},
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
