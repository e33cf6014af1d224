#pragma once

#include <nlohmann/json.hpp>

#include "oxa/board/process.h"

namespace oxa {

struct ScriptOptions {
    int user = ROOT;
    bool join_errors = false;     // merge stderr into the output
    QStringList environment = {}; // in addition to the defaults, e.g. "TMPDIR=/tmp/mine"
};

struct ScriptResult {
    int exit_code;
    QString output, errors;
};

// "Script error 1: no such file" if a script has failed; "Script error 100X: ..." if it couldn't be run.
class ScriptError : public std::runtime_error {
public:
    ScriptError(const QString &text, std::optional<int> exit_code = {});

    const std::optional<int> exit_code;
};

// Runs the scripts of src/oxa/scripts on the board, e.g. scripts.run("restart_quorbd"). A script is uploaded before its
// first run, and killed if its job is stopped. A cheap handle, like Session.
class ScriptRunner {
public:
    explicit ScriptRunner(const Session &session); // makes no request

    // Returns the script's output. Throws ScriptError if the script fails.
    QString run(const QString &name, const QStringList &arguments = {}, const ScriptOptions &options = {}) const;
    // Like run(), for scripts that print JSON. For invalid JSON, returns a discarded value. Its at() throws
    // json::exception, like that of a valid one for a missing member.
    nlohmann::ordered_json run_json(const QString &name, const QStringList &arguments = {},
                                    const ScriptOptions &options = {}) const;
    // Like run(), for scripts that print compressed JSON. Throws if it is invalid. Members are sorted by name.
    nlohmann::json run_packed(const QString &name, const QStringList &arguments = {},
                              const ScriptOptions &options = {}) const;
    // Like run(), but doesn't throw if the exit code isn't 0, for scripts that use it as a result.
    ScriptResult execute(const QString &name, const QStringList &arguments = {},
                         const ScriptOptions &options = {}) const;

private:
    struct Output;
    struct Script;
    struct Scripts;
    using Upload = std::shared_ptr<const void>;

    Output execute_raw(const QString &name, const QStringList &arguments, const ScriptOptions &options) const;
    Upload ensure_upload(Script &script) const;
    Output execute(const Script &script, const QStringList &arguments, const ScriptOptions &options) const;
    Process start(const Command &command, int user, const StandardStreams &streams) const;
    File no_input() const;

    Session session_;
    std::shared_ptr<Scripts> scripts_;
};

} // namespace oxa
