#pragma once

#include "simulator/oxa/processes.h"

namespace simulated_oxa {

class Program : public Object {
public:
    enum Stream { IN, OUT, ERRORS };

    struct Redirection {
        int kind = QuorbOXA::PROGRAM_STDIO_REDIRECTION_DEV_NULL;
        Locked<String> file_name; // only for files
    };

    int type() const override { return QuorbOXA::OBJECT_TYPE_PROGRAM; }
    std::string text() const override { return identifier->content; }

    Locked<String> identifier, root_directory;
    bool purged = false;
    Command command;
    Redirection redirections[3];

    int start_mode = QuorbOXA::PROGRAM_START_MODE_NEVER;
    bool continue_after_error = false;
    uint32_t start_interval = 0; // in seconds
    Locked<String> start_fields; // only for cron

    int scheduler_state = QuorbOXA::PROGRAM_SCHEDULER_STATE_STOPPED;
    uint64_t scheduler_timestamp = 0;
    std::shared_ptr<String> message; // why the scheduler has stopped, or empty

    std::shared_ptr<Process> process; // the last one
    uint64_t process_timestamp = 0;

    std::vector<std::pair<Locked<String>, Locked<String>>> options; // names and values, in order of creation
};

// The user's programs on the board, and the scheduler that starts them. They are stored in /home/qn/programs, and
// loaded from there when the board restarts.
class Programs {
public:
    Programs(SimulatedDevice &device, ObjectTable &objects, Files &files, Processes &processes)
        : device_(device), objects_(objects), files_(files), processes_(processes) {}

    void answer(Functions &functions);

    void load();
    void forget(); // when the board shuts down
    // Starts a program in cron mode. The simulator doesn't evaluate the cron fields, so tests have to call this.
    void start_by_cron(const std::string &identifier);
    // Pretends that the program has already run.
    void set_last_run(const std::string &identifier, int state, int exit_code);

private:
    std::shared_ptr<Program> make(const std::string &identifier);
    std::shared_ptr<Program> find(const json &arguments) const; // by its id
    std::shared_ptr<Program> find_by_name(const std::string &identifier) const;
    void save(const Program &program);
    void read(Program &program, const std::string &text);
    void purge(const std::shared_ptr<Program> &program, uint32_t cookie);

    void set_schedule(const std::shared_ptr<Program> &program);
    void set_scheduler_state(Program &program, int state, const std::string &message = {});
    void start(const std::shared_ptr<Program> &program);
    void start_in_time(const std::shared_ptr<Program> &program); // for the scheduler, which stops on an error
    void finish(const std::shared_ptr<Program> &program);
    std::shared_ptr<File> open_stream(const Program &program, Program::Stream stream, const std::string &time);

    SimulatedDevice &device_;
    ObjectTable &objects_;
    Files &files_;
    Processes &processes_;
    std::vector<std::shared_ptr<Program>> programs_;
};

} // namespace simulated_oxa
