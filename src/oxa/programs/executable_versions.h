#pragma once

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <vector>

#include <QObject>
#include <QString>

#include "oxa/board/script_runner.h"

namespace oxa {

struct ExecutableVersion {
    QString executable; // "/usr/bin/python3"
    QString version;    // empty if the board didn't tell
};

// The interpreters and compilers of the board: "fpc", "gcc", "java", "lazbuild", "mono", "nodejs", "octave", "perl",
// "php", "python", "ruby" and "shell". One table serves the program tab with its panes and wizards.
class ExecutableVersions final : public QObject {
    Q_OBJECT

public:
    using List = std::vector<ExecutableVersion>;

    // Asks the board for all of them; only the first call does. Those that somebody waits for are asked at once, the
    // others one after another: side by side, they would take most turns of a slow link.
    void ask(const ScriptRunner &scripts);
    void set(const QString &name, const List &versions);
    // Runs f with the versions: now, or as soon as the board has told them; never if context is gone by then.
    void when_known(const QString &name, QObject *context, std::function<void(const List &)> f);

signals:
    void told(const QString &name);

private:
    void ask_for(const QString &name, const std::function<void()> &then = [] {});
    void ask_for_next();

    std::map<QString, List> versions_;
    std::optional<ScriptRunner> scripts_; // once the board may be asked
    std::set<QString> wanted_, asked_;
};

} // namespace oxa
