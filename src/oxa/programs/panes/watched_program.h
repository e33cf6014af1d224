#pragma once

#include "oxa/programs/wizard/program_wizard.h"

namespace oxa {

// Keeps the known state of a program up to date, based on the board's reports. Shared by the program's row in the list
// and its pane.
class WatchedProgram final : public QObject {
    Q_OBJECT

public:
    explicit WatchedProgram(const KnownProgram &program);

    const KnownProgram &known() const { return known_; }
    const std::optional<ProgramStatus> &status() const { return status_; } // nullopt until read
    bool is_running() const;

    enum Need { NOTHING, STATUS, EVERYTHING };
    void read(Need need);
    bool is_reading_everything() const { return std::max(reading_, needed_) == EVERYTHING; }
    // Reads the status of all programs in one job. Stop it when the programs are no longer of interest.
    static std::stop_source read_status(QObject *context, const std::vector<QPointer<WatchedProgram>> &programs);

    // Runs f in a job, to start or stop the program. Before another order, wait until is_ordered() is false.
    void order(std::function<void()> f, std::function<void(const Failure &)> on_error);
    bool is_ordered() const { return order_ != Order::none; } // until the resulting status is read

signals:
    void changed(); // any of the above

private:
    void follow(const ProgramStatus &status);
    void finish_reading();

    KnownProgram known_;
    std::optional<ProgramStatus> status_;
    std::shared_ptr<void> program_listener_, process_listener_;
    Need reading_ = NOTHING, needed_ = NOTHING; // the current read, and the next one
    enum class Order { none, given, done } order_ = Order::none;
};

} // namespace oxa
