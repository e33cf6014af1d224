#pragma once

#include "oxa/board/script_runner.h"

namespace oxa {

// The board may go down before it can tell that it does: then nothing is thrown.
void reboot(const Session &session, const ScriptRunner &scripts);
void shut_down(const Session &session, const ScriptRunner &scripts);

} // namespace oxa
