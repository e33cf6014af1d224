#include "oxa/settings/script_poll.h"

#include "core/job.h"

namespace oxa {

ScriptPoll::ScriptPoll(const BoardContext &board, const QString &script, const QStringList &arguments,
                       std::function<void(const QString &)> on_output)
    : board_(board), script_(script), arguments_(arguments), on_output_(std::move(on_output)) {
    timer_.setSingleShot(true);
    timer_.setInterval(3000);
    connect(&timer_, &QTimer::timeout, this, &ScriptPoll::run);
}

void ScriptPoll::start() {
    active_ = true;
    run();
}

void ScriptPoll::stop() {
    active_ = false;
    timer_.stop();
}

void ScriptPoll::run() {
    if (std::exchange(running_, true))
        return;
    const auto end = [this] {
        running_ = false;
        if (active_)
            timer_.start();
    };
    run_job(
        this,
        [scripts = board_.scripts, script = script_, arguments = arguments_] { return scripts.run(script, arguments); },
        [this, end](const QString &output) {
            end();
            if (active_)
                on_output_(output);
        },
        end);
}

} // namespace oxa
