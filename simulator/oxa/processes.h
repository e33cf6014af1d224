#pragma once

#include "simulator/oxa/files.h"
#include "simulator/oxa/sandbox.h"

namespace simulated_oxa {

struct Command {
    Locked<String> executable;
    Locked<List> arguments, environment;
    Locked<String> working_directory;
};

// Convert between a command and the arguments or answers of the functions for processes and programs.
Command find_command(const ObjectTable &objects, const json &arguments);
Values hand_out_command(ObjectTable &objects, int session, const Command &command);

class Process : public Object {
public:
    int type() const override { return QuorbOXA::OBJECT_TYPE_PROCESS; }
    std::string text() const override { return command.executable->content; }

    bool has_ended() const {
        return state != QuorbOXA::PROCESS_STATE_RUNNING && state != QuorbOXA::PROCESS_STATE_STOPPED;
    }

    Command command;
    uint32_t uid = 0, gid = 0;
    std::shared_ptr<File> in, out, errors;

    int state = QuorbOXA::PROCESS_STATE_RUNNING;
    uint64_t timestamp = 0;
    int exit_code = 0;
    int pid = 0;
    std::function<void()> on_end;

    std::unique_ptr<Sandbox> sandbox; // only for a real process that is running
    std::optional<CannedRun> canned;  // its output is erased as it gets written
    bool may_end = false;
};

// Runs processes on the board: in a sandbox whose "/" is the board's folder, or simulated as defined by set_run().
class Processes {
public:
    // on_look is called regularly while processes are running.
    Processes(SimulatedDevice &device, ObjectTable &objects, Files &files, std::function<void()> on_look)
        : device_(device), objects_(objects), files_(files), on_look_(std::move(on_look)) {}
    ~Processes();

    void answer(Functions &functions);

    void set_run(const std::string &name, const std::optional<std::vector<std::string>> &arguments,
                 const CannedRun &run);

    std::shared_ptr<Process> spawn(const Command &command, uint32_t uid, uint32_t gid, std::shared_ptr<File> in,
                                   std::shared_ptr<File> out, std::shared_ptr<File> errors);
    void kill(Process &process, int signal);
    void kill_all(); // without notifying clients

private:
    int check_executable(const std::string &path) const; // returns 0 or the exit code of the error
    const CannedRun *find_run(const Process &process) const;
    bool start(Process &process);
    void change(Process &process, int state, int exit_code);
    void let_end(const std::shared_ptr<Process> &process);
    void look_after(const std::shared_ptr<Process> &process);
    void look_after_all();

    SimulatedDevice &device_;
    ObjectTable &objects_;
    Files &files_;
    std::function<void()> on_look_;
    // By file name and arguments, or file name alone.
    std::map<std::pair<std::string, std::optional<std::vector<std::string>>>, CannedRun> runs_;
    std::vector<std::shared_ptr<Process>> running_;
    std::vector<std::unique_ptr<Sandbox>> leftovers_; // of ended processes, until they are empty
    int last_pid_ = 1000;                             // of simulated processes
};

} // namespace simulated_oxa
