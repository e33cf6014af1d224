#include "oxa/programs/panes/watched_program.h"

#include "core/job.h"

namespace oxa {

WatchedProgram::WatchedProgram(const KnownProgram &program)
    : known_(program), program_listener_(program.program.on_change(this, [this] { read(STATUS); })) {}

bool WatchedProgram::is_running() const {
    return status_ && status_->last_run && status_->last_run->state.state == QuorbOXA::PROCESS_STATE_RUNNING;
}

void WatchedProgram::read(Need need) {
    needed_ = std::max(needed_, need);
    if (reading_ == NOTHING && needed_ != NOTHING) {
        reading_ = std::exchange(needed_, NOTHING);
        struct Answer {
            std::optional<ProgramInfo> info;
            ProgramStatus status;
        };
        run_job(
            this,
            [program = known_.program, everything = reading_ == EVERYTHING] {
                return Answer{everything ? std::optional(program.info()) : std::nullopt, program.status()};
            },
            [this](const Answer &answer) {
                if (answer.info)
                    known_.info = *answer.info;
                follow(answer.status);
                finish_reading();
            },
            [this] { finish_reading(); }); // keeps the old values after a failure
    }
    emit changed();
}

void WatchedProgram::finish_reading() {
    reading_ = NOTHING;
    if (order_ == Order::done && needed_ == NOTHING)
        order_ = Order::none;
    read(NOTHING); // starts the next read if one was requested meanwhile
}

void WatchedProgram::follow(const ProgramStatus &status) {
    const auto process_id = [](const std::optional<ProgramStatus> &status) {
        return status && status->last_run ? status->last_run->process.id() : 0;
    };
    const bool is_new = process_id(status) != 0 && process_id(status) != process_id(status_);
    status_ = status;
    if (is_new) {
        process_listener_ = status.last_run->process.on_change(this, [this] { read(STATUS); });
        if (is_running())
            needed_ = std::max(needed_, STATUS); // it may have ended before on_change()
    }
}

std::stop_source WatchedProgram::read_status(QObject *context, const std::vector<QPointer<WatchedProgram>> &programs) {
    std::vector<Program> on_board;
    for (const WatchedProgram *program : programs)
        on_board.push_back(program->known_.program);
    const auto tell = in_gui_thread(context, [programs](size_t index, const std::optional<ProgramStatus> &status) {
        WatchedProgram *program = programs[index];
        if (program && status)
            program->follow(*status);
        if (program)
            program->read(status ? NOTHING : STATUS);
    });
    return run_job(context, [on_board, tell] {
        for (size_t i = 0; i < on_board.size(); ++i) {
            try {
                tell(i, std::optional(on_board[i].status()));
            } catch (const std::exception &) {
                tell(i, std::optional<ProgramStatus>());
            }
        }
    });
}

void WatchedProgram::order(std::function<void()> f, std::function<void(const Failure &)> on_error) {
    order_ = Order::given;
    emit changed();
    const auto finish = [this] {
        order_ = Order::done;
        read(STATUS);
    };
    run_job(this, std::move(f), finish, [finish, on_error = std::move(on_error)](const Failure &failure) {
        finish();
        on_error(failure);
    });
}

} // namespace oxa
