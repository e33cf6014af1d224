#pragma once

#include "bindings/error.h"
#include "core/job.h"

namespace oxa {

// For jobs: an answer that is late or gets lost is no refusal. Does what can be done twice until the board has
// answered, or the session has ended.
template <class F> auto ask_again(F f) {
    for (;;) {
        try {
            return f();
        } catch (const Error &error) {
            if (error.value != Error::TIMEOUT)
                throw;
        }
        check_job();
    }
}

} // namespace oxa
