#include "simulator/oxa/sandbox.h"

#include "bindings/quorb_oxa.h"

#include <csignal>
#include <fcntl.h>
#include <fstream>
#include <spawn.h>
#include <sys/wait.h>
#include <system_error>
#include <unistd.h>

namespace simulated_oxa {

namespace {

// Reports the program's exit code at once, and keeps the sandbox open for the processes that it has left in the
// background. The shell's own messages are dropped.
constexpr const char *RUN = R"(exec 4>&2 2>/dev/null
(exec "$@" 2>&4 3>&- 4>&-)
echo $? >&3
exec <&- >&- 3>&- 4>&-
while set -- /proc/[0-9]*; [ $# -gt 2 ]; do sleep 0.02; done)";

std::vector<char *> to_pointers(std::vector<std::string> &texts) {
    std::vector<char *> pointers;
    for (std::string &text : texts)
        pointers.push_back(text.data());
    pointers.push_back(nullptr);
    return pointers;
}

} // namespace

Sandbox::Sandbox(const Start &start) {
    const std::string &root = start.root;
    std::string hostname = "localhost";
    std::ifstream(root + "/etc/hostname") >> hostname;
    std::vector<std::string> arguments = {
        "bwrap", "--unshare-all", "--die-with-parent", "--hostname", hostname, "--uid", std::to_string(start.uid),
        "--gid", std::to_string(start.gid), "--bind", root, "/",
        // The later folder takes precedence.
        "--overlay-src", "/usr", "--overlay-src", root + "/usr", "--ro-overlay", "/usr",
        // Folders that programs write to.
        "--bind", root + "/usr/local", "/usr/local", "--bind", root + "/usr/quenlo", "/usr/quenlo", "--bind-try",
        root + "/usr/share/X11", "/usr/share/X11", "--bind", root + "/usr/umtskeeper", "/usr/umtskeeper",
        "--ro-bind-try", "/etc/alternatives", "/etc/alternatives", "--dev", "/dev", "--proc", "/proc", "--chdir",
        start.working_directory, "/bin/sh", "-c", RUN, "sh", start.executable};
    arguments.insert(arguments.end(), start.arguments.begin(), start.arguments.end());
    std::vector<std::string> environment = start.environment;

    int ends[2];
    if (::pipe2(ends, O_CLOEXEC) != 0)
        throw std::system_error(errno, std::generic_category(), "pipe");
    exit_code_pipe_ = ends[0];
    ::fcntl(exit_code_pipe_, F_SETFL, O_NONBLOCK);

    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    for (int i = 0; i < 3; ++i)
        posix_spawn_file_actions_adddup2(&actions, start.streams[size_t(i)], i);
    posix_spawn_file_actions_adddup2(&actions, ends[1], 3);
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    // In a new process group, so that signals reach all processes, and with no signal blocked.
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETPGROUP | POSIX_SPAWN_SETSIGMASK);
    sigset_t none;
    sigemptyset(&none);
    posix_spawnattr_setsigmask(&attributes, &none);
    const int error = ::posix_spawnp(&pid_, "bwrap", &actions, &attributes, to_pointers(arguments).data(),
                                     to_pointers(environment).data());
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&actions);
    ::close(ends[1]);
    if (error != 0) {
        ::close(exit_code_pipe_);
        throw std::system_error(error, std::generic_category(), "bwrap");
    }
}

Sandbox::~Sandbox() {
    ::close(exit_code_pipe_);
    if (!empty_) {
        ::kill(-pid_, SIGKILL);
        ::waitpid(pid_, nullptr, 0);
    }
}

void Sandbox::signal(int signal) {
    ::kill(-pid_, signal);
}

std::optional<std::pair<int, int>> Sandbox::take_exit_code() {
    char text[8] = {};
    if (::read(exit_code_pipe_, text, sizeof text - 1) <= 0)
        return {};
    const int code = std::atoi(text);
    constexpr int KILLED = 128; // plus the signal, as in shells
    if (code > KILLED && code <= KILLED + SIGSYS)
        return {{QuorbOXA::PROCESS_STATE_KILLED, code - KILLED}};
    return {{QuorbOXA::PROCESS_STATE_EXITED, code}};
}

std::optional<std::pair<int, int>> Sandbox::take_change() {
    if (const auto end = take_exit_code())
        return end;
    int status = 0;
    if (empty_ || ::waitpid(pid_, &status, WNOHANG | WUNTRACED | WCONTINUED) != pid_)
        return {};
    if (WIFSTOPPED(status))
        return {{QuorbOXA::PROCESS_STATE_STOPPED, WSTOPSIG(status)}};
    if (WIFCONTINUED(status))
        return {{QuorbOXA::PROCESS_STATE_RUNNING, 0}};
    empty_ = true;
    if (const auto end = take_exit_code()) // arrived in the meantime
        return end;
    if (WIFSIGNALED(status))
        return {{QuorbOXA::PROCESS_STATE_KILLED, WTERMSIG(status)}};
    constexpr int INTERNAL_ERROR = 125; // the sandbox could not be created
    return {{QuorbOXA::PROCESS_STATE_ERROR, INTERNAL_ERROR}};
}

bool Sandbox::is_empty() {
    empty_ = empty_ || ::waitpid(pid_, nullptr, WNOHANG) == pid_;
    return empty_;
}

} // namespace simulated_oxa
