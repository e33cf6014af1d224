#pragma once

#include "oxa/board/script_runner.h"
#include "oxa/programs/executable_versions.h"

namespace oxa {

// Reads versions from the output of a script on the board. If that fails, read() returns the fallback: the executables
// that the image is known to contain.
struct VersionProbe {
    const char *name; // as in ExecutableVersions; the script is called e.g. "python_versions"
    ExecutableVersions::List (*parse)(const ScriptResult &result); // throws std::out_of_range for unknown formats
    ExecutableVersions::List fallback;

    ExecutableVersions::List read(const ScriptResult &result) const;
};
const std::vector<VersionProbe> &version_probes();

// Runs the script for this name. Returns the fallback if that fails.
ExecutableVersions::List probe_version(const QString &name, const ScriptRunner &scripts);

} // namespace oxa
