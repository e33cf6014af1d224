#include "oxa/programs/version_probes.h"

#include <algorithm>
#include <stdexcept>

#include <QStringList>

namespace oxa {

namespace {

QString part(const QStringList &parts, int index) {
    if (index < 0 || index >= parts.size() || parts[index].isEmpty())
        throw std::out_of_range("A version has an unknown format");
    return parts[index];
}

QString line(const QString &text, int index = 0) {
    return part(text.split('\n'), index);
}

QString word(const QString &line, int index) {
    return part(line.split(' '), index);
}

QString last_word(const QString &line) {
    return part(line.split(' '), line.count(' '));
}

// The output begins with "gcc (Debian 4.9.2-10) 4.9.2". After an empty line, the same follows for g++.
ExecutableVersions::List parse_gcc(const ScriptResult &result) {
    const QStringList blocks = result.output.split("\n\n");
    ExecutableVersions::List compilers;
    for (int i = 0; i < 2; ++i) {
        const QString first = line(part(blocks, i));
        compilers.push_back({"/usr/bin/" + word(first, 0), word(first, 3)});
    }
    return compilers;
}

} // namespace

ExecutableVersions::List VersionProbe::read(const ScriptResult &result) const {
    try {
        if (result.exit_code == 0)
            return parse(result);
    } catch (const std::out_of_range &) {
    }
    return fallback;
}

const std::vector<VersionProbe> &version_probes() {
    using Result = ScriptResult;
    using List = ExecutableVersions::List;
    static const std::vector<VersionProbe> PROBES{
        {"gcc", parse_gcc, {{"/usr/bin/gcc", ""}, {"/usr/bin/g++", ""}}},
        {"mono",
         [](const Result &r) { return List{{"/usr/bin/mono", word(line(r.output), 4)}}; },
         {{"/usr/bin/mono", "3.2"}}},
        {"fpc",
         [](const Result &r) { return List{{"/usr/bin/fpc", last_word(line(r.output))}}; },
         {{"/usr/bin/fpc", "2.6"}}},
        {"lazbuild",
         [](const Result &r) { return List{{"/usr/bin/lazbuild", line(r.output)}}; },
         {{"/usr/bin/lazbuild", ""}}},
        {"java",
         [](const Result &r) { return List{{"/usr/bin/java", word(line(r.errors, 1), 5).remove(')')}}; },
         {{"/usr/bin/java", "1.8"}}},
        {"nodejs",
         [](const Result &r) { return List{{"/usr/local/bin/node", line(r.output).remove('v')}}; },
         {{"/usr/local/bin/node", ""}}},
        {"octave",
         [](const Result &r) { return List{{"/usr/bin/octave", last_word(line(r.output))}}; },
         {{"/usr/bin/octave", "3.6"}}},
        {"perl",
         [](const Result &r) {
             return List{{"/usr/bin/perl", word(line(r.output, 1), 8).remove("(v").remove('(').remove(')')}};
         },
         {{"/usr/bin/perl", "5.x"}}},
        {"php",
         [](const Result &r) { return List{{"/usr/bin/php", word(line(r.output), 1)}}; },
         {{"/usr/bin/php", "5.x"}}},
        {"python",
         [](const Result &r) {
             return List{{"/usr/bin/python2", word(line(r.output, 0), 1)},
                         {"/usr/bin/python3", word(line(r.output, 1), 1)}};
         },
         {{"/usr/bin/python2", "2.7"}, {"/usr/bin/python3", "3.x"}}},
        {"ruby",
         [](const Result &r) { return List{{"/usr/bin/ruby", word(line(r.output), 1)}}; },
         {{"/usr/bin/ruby", "1.9"}}},
        {"shell",
         [](const Result &r) {
             const QString first = line(r.output);
             return List{{"/bin/bash", first.left(first.lastIndexOf(' ')).remove("version ")}};
         },
         {{"/bin/bash", "bash"}}},
    };
    return PROBES;
}

ExecutableVersions::List probe_version(const QString &name, const ScriptRunner &scripts) {
    const VersionProbe &probe =
        *std::ranges::find_if(version_probes(), [&](const VersionProbe &probe) { return name == probe.name; });
    try {
        // Old versions of Python print their version to stderr.
        return probe.read(scripts.execute(name + "_versions", {}, {.join_errors = name == "python"}));
    } catch (const std::exception &) {
        return probe.fallback;
    }
}

} // namespace oxa
