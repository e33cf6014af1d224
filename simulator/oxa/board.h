#pragma once

#include "simulator/simulated_device.h"

#include <filesystem>
#include <map>

namespace simulated_oxa {

class Computer;

// How a process on the board goes that isn't run for real.
struct CannedRun {
    enum class Ends { at_once, after_first_look, when_killed };

    int exit_code = 0;
    std::string output, errors;
    std::map<std::string, std::string> files; // that it writes, by their paths on the board
    Ends ends = Ends::at_once;                // the first look is the client's first question for the process's state
    milliseconds delay{0};                    // before it ends
};

// What goes wrong with a request.
struct Trouble {
    int error_code = 0;      // one of QuorbOXA::ERROR_CODE_..., in place of doing what was asked
    milliseconds delay{0};   // the answer comes late
    bool no_answer = false;  // it is done, but the answer gets lost
    bool disconnect = false; // and so does the connection, with those of all clients
    int times = 1;           // so many requests in a row
    std::string about{};     // only requests with an object of this text, such as the name of a file
};

// A request with objects in place of their ids: {"open_file", {{"name_string_id", "/etc/hostname"}, ...}}
struct Call {
    std::string function;
    json arguments;
};

// An object that the board keeps, and how many references sessions hold to it.
struct LiveObject {
    int id, type; // QuorbOXA::OBJECT_TYPE_...
    std::string text;
    int references;
};

// A simulated OXA Quorb: a small Linux computer whose "/" is a folder of this one. Whoever plugs one in has it:
//
//     Simulator simulator;
//     auto &board = simulated_oxa::Board::of(simulator.plug<QuorbOXA>("oxa"));
//     board.write_file("/etc/hostname", "bench");
//     board.set_run("overview.py", {.output = "..."});
//     board.fail("open_file", {.error_code = QuorbOXA::ERROR_CODE_ACCESS_DENIED}, 3); // the third from now on
//     const int before = board.references();
//     // ... the client works with the board ...
//     EXPECT_TRUE(board.wait_for([&] { return board.references() == before; }));
//
// Scripts and programs run for real, in a sandbox, unless set_run has said how they go. They find stand-ins there for
// what only a board has: systemctl, compilers and others note in /var/log/calls how they were called, and a test may
// replace each of them by write_file("/usr/bin/nmcli", "#!/bin/sh\n...", 0755).
//
// A session gets lost when nothing keeps it alive: board.device().misbehave({.silent = true}, "keep_session_alive").
// Every function may be called from any thread, and has taken effect when it returns.
class Board {
public:
    static Board &of(const SimulatedDevice &device); // throws for a device of another kind

    ~Board();

    SimulatedDevice &device();
    const std::filesystem::path &folder() const; // that plays "/". It goes with the simulator

    void write_file(const std::string &path, const std::string &content, int permissions = 0644);
    std::string read_file(const std::string &path); // throws if there is none
    void set_free_space(int64_t bytes);             // for everything that clients write from now on
    void set_read_pause(milliseconds pause);        // before every 3000 bytes that are read asynchronously

    // Everything that is started under this file name, with these arguments or with any, goes so from now on.
    void set_run(const std::string &name, const CannedRun &run);
    void set_run(const std::string &name, const std::vector<std::string> &arguments, const CannedRun &run);

    // The number-th request to the function from now on goes wrong.
    void fail(const std::string &function, const Trouble &trouble, int number = 1);

    void start_by_cron(const std::string &program);                          // as if its time had come
    void set_last_run(const std::string &program, int state, int exit_code); // QuorbOXA::PROCESS_STATE_...

    void restart_daemon(); // drops all connections for a second
    void reboot();         // and so does this, which also ends all sessions and processes, and runs the boot jobs

    std::vector<LiveObject> objects();
    int references(); // that all sessions hold together
    int sessions();
    std::vector<Call> calls(const std::string &function = {}); // the latest, oldest first

    // Returns whether the condition came true. What clients give back unchecked arrives a moment later.
    bool wait_for(const std::function<bool()> &condition, milliseconds timeout = 60s);

private:
    friend class BoardPlug;
    Board(SimulatedDevice &device, Simulator &simulator);

    std::unique_ptr<Computer> computer_;
};

} // namespace simulated_oxa
