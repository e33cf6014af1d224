#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace simulated_oxa {

// Runs a program for real, inside a sandbox: a folder is its "/", with the commands of this computer behind those of
// the folder. It sees no network and no other process, and does no harm even where it thinks that it is root.
class Sandbox {
public:
    struct Start {
        std::string root, executable;
        std::vector<std::string> arguments, environment;
        std::string working_directory;
        uint32_t uid, gid;
        std::array<int, 3> streams; // descriptors
    };

    explicit Sandbox(const Start &start); // throws when there can be no sandbox here
    ~Sandbox();                           // with everything that still runs in it
    Sandbox(const Sandbox &) = delete;
    Sandbox &operator=(const Sandbox &) = delete;

    int pid() const { return pid_; }
    void signal(int signal);

    // The program's next state and exit code, as QuorbOXA::PROCESS_STATE_... describe them.
    std::optional<std::pair<int, int>> take_change();
    // What the program has left running in the background may end a little later.
    bool is_empty();

private:
    std::optional<std::pair<int, int>> take_exit_code();

    int pid_ = 0;
    int exit_code_pipe_ = -1;
    bool empty_ = false;
};

} // namespace simulated_oxa
