#include "oxa/board/process.h"

#include <algorithm>
#include <utility>

#include "core/job.h"
#include "oxa/board/clean_up.h"
#include "oxa/board/text.h"

using namespace std::chrono_literals;

namespace oxa {

Process Process::start(const Session &session, const Command &command, int user, const StandardStreams &streams) {
    const CommandObjects objects(session, command);
    const auto answer =
        session.call_once("Could not spawn process object", &QuorbOXA::spawn_process, objects.executable.id(),
                          objects.arguments.id(), objects.environment.id(), objects.working_directory.id(), user, user,
                          streams.input.id(), streams.output.id(), streams.errors.id());
    return Process({session, answer.process_id});
}

std::vector<Process> Process::all(const Session &session) {
    const auto items = items_of(session.get("Could not get processes list object", &QuorbOXA::get_processes));
    return {items.begin(), items.end()};
}

ProcessState Process::state() const {
    const auto answer = call("Could not get state of process object %1", &QuorbOXA::get_process_state);
    return {answer.state, qint64(answer.timestamp), answer.exit_code};
}

Command Process::command() const {
    const auto answer = call("Could not get command of process object %1", &QuorbOXA::get_process_command);
    return CommandObjects(session(), answer).read();
}

ProcessIdentity Process::identity() const {
    const auto answer = call("Could not get identity of process object %1", &QuorbOXA::get_process_identity);
    return {answer.pid, answer.uid, answer.gid};
}

StandardStreams Process::streams() const {
    const auto answer = call("Could not get stdio of process object %1", &QuorbOXA::get_process_stdio);
    return {File({session(), answer.stdin_file_id}), File({session(), answer.stdout_file_id}),
            File({session(), answer.stderr_file_id})};
}

ProcessState Process::wait_or_kill(const std::function<bool()> &meanwhile) const {
    bool changed = false;
    const auto listener = session().listen(Topic::change, id(), [&](const Report &) { return changed = true; });
    std::chrono::milliseconds pause = 10ms;
    try {
        for (;;) {
            // Don't rely on the report alone: the process may have ended before listen().
            const ProcessState now = state();
            if (now.state != QuorbOXA::PROCESS_STATE_RUNNING)
                return now;
            pause = meanwhile && meanwhile() ? 10ms : std::min<std::chrono::milliseconds>(2 * pause, 1s);
            session().wait(pause, [&] { return std::exchange(changed, false); }, job_token());
        }
    } catch (const JobStopped &) { // other failures don't kill it: it may be restarting the daemon
        clean_up([this] { kill(); });
        throw;
    }
}

void Process::kill(int signal) const {
    const auto no_longer_runs = [this] { return state().state != QuorbOXA::PROCESS_STATE_RUNNING; };
    const auto send = [&] {
        try {
            call_once("Could not kill process object %1", &QuorbOXA::kill_process, signal);
        } catch (const BoardError &) { // also thrown if the process has ended, perhaps because of an earlier attempt
            if (!no_longer_runs())
                throw;
        } catch (const Error &error) {
            // Only the answer is late. A second signal could interrupt the handler of the first, e.g. while saving.
            if (signal == QuorbOXA::PROCESS_SIGNAL_KILL || error.value != Error::TIMEOUT)
                throw;
        }
    };
    session().retry(send, no_longer_runs);
}

} // namespace oxa
