#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace simulated_oxa {

// Runs a program in a sandbox. Its "/" is a folder, whose commands take precedence over those of the host. The program
// sees neither the network nor other processes, and can't do any harm even if it believes it is root.
class Sandbox {
public:
    struct Start {
        std::string root, executable;
        std::vector<std::string> arguments, environment;
        std::string working_directory;
        uint32_t uid, gid;
        std::array<int, 3> streams; // file descriptors
    };

    explicit Sandbox(const Start &start); // throws if the host can't create sandboxes
    ~Sandbox();                           // kills everything that still runs in it
    Sandbox(const Sandbox &) = delete;
    Sandbox &operator=(const Sandbox &) = delete;

    int pid() const { return pid_; }
    void signal(int signal);

    // Returns the new state (QuorbOXA::PROCESS_STATE_...) and exit code of the program, if it has changed.
    std::optional<std::pair<int, int>> take_change();
    // Returns whether all processes have ended. Those in the background may outlive the program.
    bool is_empty();

private:
    std::optional<std::pair<int, int>> take_exit_code();

    int pid_ = 0;
    int exit_code_pipe_ = -1;
    bool empty_ = false;
};

} // namespace simulated_oxa
