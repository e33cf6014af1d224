#pragma once

#include <nlohmann/json.hpp>

#include "oxa/board/process.h"

namespace oxa {

struct ScriptOptions {
    int user = ROOT;
    bool join_errors = false;     // what it prints as errors stands among its output
    QStringList environment = {}; // more of it: "TMPDIR=/tmp/mine"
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

// Runs the scripts of src/oxa/scripts on the board: scripts.run("restart_quorbd"). Each gets there when it is first
// needed. A cheap handle, like the session. A script is killed when its job is stopped.
class ScriptRunner {
public:
    explicit ScriptRunner(const Session &session); // asks the board nothing

    // What the script has printed. Throws ScriptError if it fails.
    QString run(const QString &name, const QStringList &arguments = {}, const ScriptOptions &options = {}) const;
    // The same for scripts that print JSON. What is none is a discarded value, whose at() throws json::exception, as it
    // does where something is missing.
    nlohmann::ordered_json run_json(const QString &name, const QStringList &arguments = {},
                                    const ScriptOptions &options = {}) const;
    // The same for scripts that print it compressed, and throw if it is none. Members come in the order of their names.
    nlohmann::json run_packed(const QString &name, const QStringList &arguments = {},
                              const ScriptOptions &options = {}) const;
    // For scripts whose exit code tells more than success.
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
