#pragma once

#include "simulator/simulated_device.h"

#include <filesystem>
#include <map>

namespace simulated_oxa {

class Computer;

// Result of a process that the board only pretends to run.
struct CannedRun {
    enum class Ends { at_once, after_first_look, when_killed };

    int exit_code = 0;
    std::string output, errors;
    std::map<std::string, std::string> files; // that it writes when it ends, by path on the board
    Ends ends = Ends::at_once;                // the first look is the client's first get_process_state()
    milliseconds delay{0};                    // before it ends
};

// How a request fails.
struct Trouble {
    int error_code = 0;      // QuorbOXA::ERROR_CODE_..., answered without executing the request
    milliseconds delay{0};   // before the answer
    bool no_answer = false;  // executes the request, but never answers
    bool disconnect = false; // also closes the connections of all clients
    int times = 1;           // number of successive requests that fail
    std::string about{};     // if set, only requests with an object of this text, such as a file name
};

// A logged request, with objects instead of their IDs: {"open_file", {{"name_string_id", "/etc/hostname"}, ...}}
struct Call {
    std::string function;
    json arguments;
};

// An object that exists on the board, and the number of references that sessions hold to it.
struct LiveObject {
    int id, type; // QuorbOXA::OBJECT_TYPE_...
    std::string text;
    int references;
};

// A simulated OXA Quorb: a small Linux computer whose "/" is a folder on the host. Plugging in the device creates it:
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
// Scripts and programs really run, in a sandbox, unless set_run() defines their result. The sandbox has stand-ins for
// commands that only a board has, such as systemctl and compilers. They log their calls in /var/log/calls. Tests can
// replace each of them: write_file("/usr/bin/nmcli", "#!/bin/sh\n...", 0755).
//
// To let a session expire, call board.device().misbehave({.silent = true}, "keep_session_alive"). All functions may be
// called from any thread, and take effect before they return.
class Board {
public:
    static Board &of(const SimulatedDevice &device); // throws for a device of another kind

    ~Board();

    SimulatedDevice &device();
    const std::filesystem::path &folder() const; // the board's "/"; removed with the simulator

    void write_file(const std::string &path, const std::string &content, int permissions = 0644);
    std::string read_file(const std::string &path); // throws if there is none
    void set_free_space(int64_t bytes);             // for all files that clients write from now on
    void set_read_pause(milliseconds pause);        // before every 3000 bytes of an asynchronous read

    // Uses run for all further processes with this file name, either with any arguments or only with the given ones.
    void set_run(const std::string &name, const CannedRun &run);
    void set_run(const std::string &name, const std::vector<std::string> &arguments, const CannedRun &run);

    // Applies trouble to the number-th request to function from now on.
    void fail(const std::string &function, const Trouble &trouble, int number = 1);

    void start_by_cron(const std::string &program);                          // as if its cron time had come
    void set_last_run(const std::string &program, int state, int exit_code); // QuorbOXA::PROCESS_STATE_...

    void restart_daemon(); // closes all connections, and refuses new ones for a second
    void reboot();         // restarts the daemon, ends all sessions and processes, and runs the boot jobs

    std::vector<LiveObject> objects();
    int references(); // held by all sessions
    int sessions();
    std::vector<Call> calls(const std::string &function = {}); // only the latest ones, oldest first

    // Waits until condition is true, or returns false after timeout. Unchecked releases by clients arrive with a delay.
    bool wait_for(const std::function<bool()> &condition, milliseconds timeout = 60s);

private:
    friend class BoardPlug;
    Board(SimulatedDevice &device, Simulator &simulator);

    std::unique_ptr<Computer> computer_;
};

} // namespace simulated_oxa
