#include "core/background.h"

#include "core/async_call.h"
#include "core/callback_emulator.h"
#include "core/job.h"

void end_background_work() {
    async_stop_thread();
    CallbackEmulator::join_all();
    wait_for_jobs();
}
