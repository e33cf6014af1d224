#include "oxa/board/power.h"

namespace oxa {

static bool is_open(const Session &session) {
    try {
        return session.keep_alive();
    } catch (const Error &) {
        return false;
    }
}

static void run(const Session &session, const ScriptRunner &scripts, const QString &order) {
    try {
        scripts.run("restart_reboot_shutdown_systemd", {order});
    } catch (const SessionEnded &) {
    } catch (const ScriptError &error) {
        if (error.exit_code || is_open(session))
            throw;
    }
}

void reboot(const Session &session, const ScriptRunner &scripts) {
    run(session, scripts, "1");
}

void shut_down(const Session &session, const ScriptRunner &scripts) {
    run(session, scripts, "2");
}

void restart_daemon(const ScriptRunner &scripts) {
    try {
        scripts.run("restart_quorbd");
    } catch (const std::exception &) {
    }
}

} // namespace oxa
