#pragma once

#include <functional>
#include <map>
#include <vector>

#include <QObject>
#include <QString>

namespace oxa {

class ScriptRunner;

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

    void ask(const ScriptRunner &scripts); // the board, for all of them; only the first call does
    void set(const QString &name, const List &versions);
    // Runs f with the versions: now, or as soon as the board has told them; never if context is gone by then.
    void when_known(const QString &name, QObject *context, std::function<void(const List &)> f);

signals:
    void told(const QString &name);

private:
    std::map<QString, List> versions_;
    bool asked_ = false;
};

} // namespace oxa
