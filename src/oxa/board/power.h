#pragma once

#include "oxa/board/script_runner.h"

namespace oxa {

// The board may go down before it can tell that it does: then nothing is thrown.
void reboot(const Session &session, const ScriptRunner &scripts);
void shut_down(const Session &session, const ScriptRunner &scripts);
// Never throws: the connection may lead through the daemon, and then nobody can tell.
void restart_daemon(const ScriptRunner &scripts);

} // namespace oxa
