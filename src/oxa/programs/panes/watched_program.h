#pragma once

#include "oxa/programs/wizard/program_wizard.h"

namespace oxa {

// A program of the board, and how it goes on: this listens to the board for the program's row in the list and for its
// pane.
class WatchedProgram final : public QObject {
    Q_OBJECT

public:
    explicit WatchedProgram(const KnownProgram &program);

    const KnownProgram &known() const { return known_; }
    const std::optional<ProgramStatus> &status() const { return status_; } // nothing until the board has told
    bool is_running() const;

    enum Need { NOTHING, STATUS, EVERYTHING };
    void read(Need need);
    bool is_reading_everything() const { return std::max(reading_, needed_) == EVERYTHING; }
    // All in one job. Stop it when the programs are no longer of interest.
    static std::stop_source read_status(QObject *context, const std::vector<QPointer<WatchedProgram>> &programs);

    // Tells the program to start or to end. Until it is known what came of that, nothing else should be ordered.
    void order(std::function<void()> f, std::function<void(const Failure &)> on_error);
    bool is_ordered() const { return order_ != Order::none; }

signals:
    void changed(); // any of this

private:
    void follow(const ProgramStatus &status);
    void finish_reading();

    KnownProgram known_;
    std::optional<ProgramStatus> status_;
    std::shared_ptr<void> program_listener_, process_listener_;
    Need reading_ = NOTHING, needed_ = NOTHING; // one at a time
    enum class Order { none, given, done } order_ = Order::none;
};

} // namespace oxa
