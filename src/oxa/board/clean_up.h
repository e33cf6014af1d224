#pragma once

#include "core/job.h"
#include "oxa/board/session.h"

namespace oxa {

// For the end of a job that has failed or was stopped: nothing else would run a script there. What f throws is ignored,
// because what has failed before tells why.
void clean_up(const std::function<void()> &f);

// Makes something that there may be only once, as Session::insist(make, find) does. If the job is stopped while the
// board is late to tell of it, it is undone.
template <class Make, class Find, class Undo>
auto make_or_undo(const Session &session, Make make, Find find, Undo undo) {
    bool is_late = false; // else there is nothing to undo, and nothing to ask for
    const auto try_to_make = [&] {
        try {
            return make();
        } catch (const Error &) {
            is_late = true;
            throw;
        }
    };
    try {
        return session.insist(try_to_make, find);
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
