#pragma once

#include "oxa/board/script_runner.h"

namespace oxa {

// Neither function throws if the board goes down before it has answered.
void reboot(const Session &session, const ScriptRunner &scripts);
void shut_down(const Session &session, const ScriptRunner &scripts);
// Ignores failures: if the connection goes through the daemon, a successful restart looks like one.
void restart_daemon(const ScriptRunner &scripts);

} // namespace oxa
