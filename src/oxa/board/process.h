#pragma once

#include "oxa/board/command.h"
#include "oxa/board/file.h"

namespace oxa {

struct ProcessState {
    int state;        // QuorbOXA::PROCESS_STATE_...
    qint64 timestamp; // since when, in seconds since 1970
    int exit_code;    // the signal of one that was killed or stopped; why one in the state ERROR didn't start

    bool operator==(const ProcessState &) const = default;
};

struct ProcessIdentity {
    std::uint32_t pid; // means nothing once the process has ended
    std::uint32_t user, group;
};

struct StandardStreams {
    File input, output, errors;
};

// It goes on without us when its last copy dies.
class Process : public Object {
public:
    explicit Process(Object object) : Object(std::move(object)) {}

    // One that can't be started has the state ERROR.
    static Process start(const Session &session, const Command &command, int user, const StandardStreams &streams);
    static std::vector<Process> all(const Session &session);

    ProcessState state() const;
    Command command() const;
    ProcessIdentity identity() const;
    StandardStreams streams() const;

    // Until it no longer runs, however late the board answers meanwhile. It is killed if the job is stopped before
    // that. meanwhile is called now and then, to empty its pipes for instance, and returns whether it had to do
    // anything; then it is called again soon.
    ProcessState wait_or_kill(const std::function<bool()> &meanwhile = {}) const;
    void kill(int signal = QuorbOXA::PROCESS_SIGNAL_KILL) const;
};

} // namespace oxa
