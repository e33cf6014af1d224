#pragma once

#include "oxa/board/command.h"
#include "oxa/board/file.h"

namespace oxa {

struct ProcessState {
    int state;        // QuorbOXA::PROCESS_STATE_...
    qint64 timestamp; // of the last change, in seconds since 1970
    int exit_code;    // signal if it was killed or stopped; reason if it couldn't be started (state ERROR)

    bool operator==(const ProcessState &) const = default;
};

struct ProcessIdentity {
    std::uint32_t pid; // means nothing once the process has ended
    std::uint32_t user, group;
};

struct StandardStreams {
    File input, output, errors;
};

// A process on the board. It keeps running when the last copy of this handle is destroyed.
class Process : public Object {
public:
    explicit Process(Object object) : Object(std::move(object)) {}

    // If the command can't be started, the process has the state ERROR.
    static Process start(const Session &session, const Command &command, int user, const StandardStreams &streams);
    static std::vector<Process> all(const Session &session);

    ProcessState state() const;
    Command command() const;
    ProcessIdentity identity() const;
    StandardStreams streams() const;

    // Blocks until the process no longer runs, however late the board answers. Kills it if the job is stopped. Calls
    // meanwhile() at intervals, e.g. to empty the pipes, and soon again if it returns true, i.e. had something to do.
    ProcessState wait_or_kill(const std::function<bool()> &meanwhile = {}) const;
    void kill(int signal = QuorbOXA::PROCESS_SIGNAL_KILL) const;
};

} // namespace oxa
