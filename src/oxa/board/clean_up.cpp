#include "oxa/board/clean_up.h"

namespace oxa {

void clean_up(const std::function<void()> &f) {
    start_thread("board clean-up", [&] {
        try {
            f();
        } catch (const std::exception &) {
        }
    }).join();
}

} // namespace oxa
