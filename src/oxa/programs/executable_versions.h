#pragma once

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <vector>

#include <QObject>
#include <QPointer>
#include <QString>

#include "oxa/board/script_runner.h"

namespace oxa {

struct ExecutableVersion {
    QString executable; // e.g. "/usr/bin/python3"
    QString version;    // empty if unknown
};

// Versions of the board's interpreters and compilers, by name: "fpc", "gcc", "java", "lazbuild", "mono", "nodejs",
// "octave", "perl", "php", "python", "ruby" and "shell". Shared by the program tab, its panes and its wizards.
class ExecutableVersions final : public QObject {
public:
    using List = std::vector<ExecutableVersion>;

    // Starts to read all versions from the board. Further calls do nothing. Versions that when_known() waits for are
    // read at once, the others one after another: in parallel, they would take up most of a slow connection.
    void read_all(const ScriptRunner &scripts);
    void set(const QString &name, const List &versions);
    // Calls f with the versions, now or as soon as they are known, unless context has been destroyed by then.
    void when_known(const QString &name, QObject *context, std::function<void(const List &)> f);

private:
    struct Waiting {
        QPointer<QObject> context;
        std::function<void(const List &)> f;
    };

    void read(const QString &name, const std::function<void()> &then = [] {});
    void read_next();

    std::map<QString, List> versions_;
    std::map<QString, std::vector<Waiting>> waiting_;
    std::optional<ScriptRunner> scripts_; // set by read_all()
    std::set<QString> requested_;
};

} // namespace oxa
