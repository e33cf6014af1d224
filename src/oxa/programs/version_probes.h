#pragma once

#include "oxa/board/script_runner.h"
#include "oxa/programs/executable_versions.h"

namespace oxa {

// What the board's tools have printed about themselves, as one list for each; those that the image is known to have if
// that says nothing.
struct VersionProbe {
    const char *name; // among the ExecutableVersions; its script is called so, too: "python_versions"
    ExecutableVersions::List (*parse)(const ScriptResult &result); // throws for what it doesn't understand
    ExecutableVersions::List fallback;

    ExecutableVersions::List read(const ScriptResult &result) const;
};
const std::vector<VersionProbe> &version_probes();

// Asks the board for those of one name.
ExecutableVersions::List probe_version(const QString &name, const ScriptRunner &scripts);

} // namespace oxa
