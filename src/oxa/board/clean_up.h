#pragma once

#include "core/job.h"
#include "oxa/board/session.h"

namespace oxa {

// Runs f at the end of a failed or stopped job, and waits for it. f gets its own thread, since requests throw in a
// stopped job. Its exceptions are ignored: the original failure is the one to report.
void clean_up(const std::function<void()> &f);

// Like Session::retry(make, find). If the job is stopped after make() has timed out, find() looks for its result on
// the board, and undo() removes that.
template <class Make, class Find, class Undo>
auto make_or_undo(const Session &session, Make make, Find find, Undo undo) {
    bool is_late = false; // true after a time-out, when make() may still have succeeded
    const auto try_to_make = [&] {
        try {
            return make();
        } catch (const Error &) {
            is_late = true;
            throw;
        }
    };
    try {
        return session.retry(try_to_make, find);
    } catch (const JobStopped &) {
        if (is_late)
            clean_up([&] {
                if (const auto made = find())
                    undo(*made);
            });
        throw;
    }
}

} // namespace oxa
