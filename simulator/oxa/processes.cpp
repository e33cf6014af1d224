#include "processes.h"

#include <csignal>
#include <poll.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

namespace simulated_oxa {

namespace {

constexpr int CANNOT_EXECUTE = 126, DOES_NOT_EXIST = 127;

// Writes what fits and removes it from the text.
void write_some(const File &file, std::string &text) {
    // So much always fits when there is room at all.
    constexpr size_t SIZE = 4096;
    pollfd end{file.write_end, POLLOUT, 0};
    while (!text.empty() && ::poll(&end, 1, 0) == 1 && end.revents & POLLOUT) {
        const ssize_t written = ::write(file.write_end, text.data(), std::min(SIZE, text.size()));
        if (written <= 0)
            return;
        text.erase(0, size_t(written));
    }
}

// Nobody looks for a bare name in a search path.
std::string get_executable(const Command &command) {
    return (fs::path(command.working_directory->content) / command.executable->content).lexically_normal();
}

std::vector<char *> to_pointers(std::vector<std::string> &texts) {
    std::vector<char *> pointers;
    for (std::string &text : texts)
        pointers.push_back(text.data());
    pointers.push_back(nullptr);
    return pointers;
}

} // namespace

Command find_command(const ObjectTable &objects, const json &arguments) {
    Command command{objects.find<String>(arguments["executable_string_id"]),
                    objects.find<List>(arguments["arguments_list_id"]),
                    objects.find<List>(arguments["environment_list_id"]),
                    objects.find<String>(arguments["working_directory_string_id"])};
    command.arguments->texts(); // refuses what isn't a text
    command.environment->texts();
    return command;
}

Values hand_out_command(ObjectTable &objects, int session, const Command &command) {
    return {objects.hand_out(session, command.executable.get()), objects.hand_out(session, command.arguments.get()),
            objects.hand_out(session, command.environment.get()),
            objects.hand_out(session, command.working_directory.get())};
}

Processes::~Processes() {
    kill_all();
}

void Processes::kill_all() {
    for (const auto &process : std::exchange(running_, {})) {
        if (!process->canned) {
            ::kill(-process->pid, SIGKILL);
            ::waitpid(process->pid, nullptr, 0);
        }
        process->state = QuorbOXA::PROCESS_STATE_KILLED;
        process->exit_code = SIGKILL;
    }
}

void Processes::set_run(const std::string &name, const std::optional<std::vector<std::string>> &arguments,
                        const CannedRun &run) {
    runs_[{name, arguments}] = run;
}

const CannedRun *Processes::find_run(const Process &process) const {
    const std::string name = fs::path(process.command.executable->content).filename();
    auto found = runs_.find({name, process.command.arguments->texts()});
    if (found == runs_.end())
        found = runs_.find({name, std::nullopt});
    return found == runs_.end() ? nullptr : &found->second;
}

int Processes::check_executable(const std::string &name) const {
    fs::path path = files_.find(name);
    if (!fs::exists(path)) // perhaps a command of this computer
        path = "/" / path.lexically_relative(files_.root());
    if (!fs::exists(path))
        return DOES_NOT_EXIST;
    for (const AnyObject &object : objects_.objects()) {
        const auto *file = dynamic_cast<const File *>(object.get());
        if (file && file->path == path && !(file->flags & QuorbOXA::FILE_FLAG_READ_ONLY))
            return CANNOT_EXECUTE;
    }
    return fs::is_regular_file(path) && ::access(path.c_str(), X_OK) == 0 ? 0 : CANNOT_EXECUTE;
}

std::shared_ptr<Process> Processes::spawn(const Command &command, uint32_t uid, uint32_t gid, std::shared_ptr<File> in,
                                          std::shared_ptr<File> out, std::shared_ptr<File> errors) {
    auto process = objects_.make<Process>();
    process->command = command;
    process->uid = uid;
    process->gid = gid;
    process->in = std::move(in);
    process->out = std::move(out);
    process->errors = std::move(errors);
    process->timestamp = uint64_t(std::time(nullptr));

    const CannedRun *run = find_run(*process);
    const int error = run ? 0 : check_executable(get_executable(command));
    if (error != 0) {
        process->state = QuorbOXA::PROCESS_STATE_ERROR;
        process->exit_code = error;
        return process;
    }
    running_.push_back(process);
    if (run) {
        process->canned = *run;
        process->pid = ++last_pid_;
        if (run->ends == CannedRun::Ends::at_once)
            let_end(process);
    } else {
        start(process);
    }
    if (!running_.empty())
        device_.every("processes", 5ms, [this] { look_after_all(); });
    return process;
}

void Processes::start(const std::shared_ptr<Process> &process) {
    const std::string root = files_.root();
    std::vector<std::string> arguments = {
        "bwrap", "--unshare-all", "--die-with-parent", "--uid", std::to_string(process->uid), "--gid",
        std::to_string(process->gid),
        // The commands of this computer, with the board's own before them.
        "--bind", root, "/", "--overlay-src", "/usr", "--overlay-src", root + "/usr", "--ro-overlay", "/usr",
        // What scripts write to.
        "--bind", root + "/usr/local", "/usr/local", "--bind", root + "/usr/quenlo", "/usr/quenlo", "--ro-bind-try",
        "/etc/alternatives", "/etc/alternatives", "--dev", "/dev", "--proc", "/proc", "--chdir",
        process->command.working_directory->content, "--", get_executable(process->command)};
    for (const std::string &argument : process->command.arguments->texts())
        arguments.push_back(argument);
    std::vector<std::string> environment = process->command.environment->texts();

    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, process->in->read_end, 0);
    posix_spawn_file_actions_adddup2(&actions, process->out->write_end, 1);
    posix_spawn_file_actions_adddup2(&actions, process->errors->write_end, 2);
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETPGROUP); // so that signals reach all of it
    const int error = ::posix_spawnp(&process->pid, "bwrap", &actions, &attributes, to_pointers(arguments).data(),
                                     to_pointers(environment).data());
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&actions);
    if (error != 0) {
        std::erase(running_, process);
        process->state = QuorbOXA::PROCESS_STATE_ERROR;
        process->exit_code = CANNOT_EXECUTE;
    }
}

void Processes::change(Process &process, int state, int exit_code) {
    process.state = state;
    process.exit_code = exit_code;
    process.timestamp = uint64_t(std::time(nullptr));
    // Not before the client has heard of the process.
    const json values = {process.id, state, process.timestamp, exit_code};
    after_answer(device_, [this, values] { device_.callback("CALLBACK_PROCESS_STATE_CHANGED", values); });
    if (!process.has_ended())
        return;
    if (process.on_end)
        after_answer(device_, process.on_end);
    std::erase_if(running_, [&](const auto &running) { return running.get() == &process; });
}

void Processes::let_end(const std::shared_ptr<Process> &process) {
    auto end = [this, weak = std::weak_ptr(process)] {
        if (auto process = weak.lock()) {
            process->may_end = true;
            look_after(process);
        }
    };
    if (process->canned->delay == 0ms)
        return end();
    device_.after("end of " + std::to_string(process->pid), process->canned->delay, end);
}

void Processes::look_after(const std::shared_ptr<Process> &process) {
    if (process->canned) {
        if (process->state != QuorbOXA::PROCESS_STATE_RUNNING)
            return;
        write_some(*process->out, process->canned->output);
        write_some(*process->errors, process->canned->errors);
        if (process->may_end && process->canned->output.empty() && process->canned->errors.empty()) {
            for (const auto &[name, content] : process->canned->files)
                files_.put(name, content, 0644, process->uid, process->gid);
            change(*process, QuorbOXA::PROCESS_STATE_EXITED, process->canned->exit_code);
        }
        return;
    }
    int status = 0;
    if (::waitpid(process->pid, &status, WNOHANG | WUNTRACED | WCONTINUED) != process->pid)
        return;
    if (WIFEXITED(status))
        change(*process, QuorbOXA::PROCESS_STATE_EXITED, WEXITSTATUS(status));
    else if (WIFSIGNALED(status))
        change(*process, QuorbOXA::PROCESS_STATE_KILLED, WTERMSIG(status));
    else if (WIFSTOPPED(status))
        change(*process, QuorbOXA::PROCESS_STATE_STOPPED, WSTOPSIG(status));
    else
        change(*process, QuorbOXA::PROCESS_STATE_RUNNING, 0);
}

void Processes::look_after_all() {
    for (const auto &process : std::vector(running_))
        look_after(process);
    if (running_.empty())
        device_.cancel("processes");
}

void Processes::kill(Process &process, int signal) {
    if (process.has_ended())
        throw Failure{QuorbOXA::ERROR_CODE_INVALID_OPERATION};
    if (!process.canned)
        ::kill(-process.pid, signal);
    else if (signal == SIGCONT)
        change(process, QuorbOXA::PROCESS_STATE_RUNNING, 0);
    else
        change(process, signal == SIGSTOP ? QuorbOXA::PROCESS_STATE_STOPPED : QuorbOXA::PROCESS_STATE_KILLED, signal);
}

void Processes::answer(Functions &functions) {
    auto process = [this](const json &arguments) { return objects_.find<Process>(arguments["process_id"]); };

    functions.on("get_processes", [=, this](const json &a) -> Values {
        std::vector<AnyObject> processes;
        for (const AnyObject &object : objects_.objects()) {
            if (object->type() == QuorbOXA::OBJECT_TYPE_PROCESS)
                processes.push_back(object);
        }
        return {objects_.hand_out(a["session_id"], objects_.make<List>(processes))};
    });
    functions.on("spawn_process", [=, this](const json &a) -> Values {
        auto spawned = spawn(find_command(objects_, a), a["uid"], a["gid"], objects_.find<File>(a["stdin_file_id"]),
                             objects_.find<File>(a["stdout_file_id"]), objects_.find<File>(a["stderr_file_id"]));
        return {objects_.hand_out(a["session_id"], spawned)};
    });
    functions.on("kill_process", [=, this](const json &a) { kill(*process(a), a["signal"]); });
    functions.on("get_process_command",
                 [=, this](const json &a) { return hand_out_command(objects_, a["session_id"], process(a)->command); });
    functions.on("get_process_identity", [=](const json &a) -> Values {
        auto asked = process(a);
        return {asked->pid, asked->uid, asked->gid};
    });
    functions.on("get_process_stdio", [=, this](const json &a) -> Values {
        auto asked = process(a);
        const int session = a["session_id"];
        return {objects_.hand_out(session, asked->in), objects_.hand_out(session, asked->out),
                objects_.hand_out(session, asked->errors)};
    });
    functions.on("get_process_state", [=, this](const json &a) -> Values {
        auto asked = process(a);
        if (asked->canned &&
            std::exchange(asked->canned->ends, CannedRun::Ends::when_killed) == CannedRun::Ends::after_first_look)
            after_answer(device_, [this, asked] { let_end(asked); });
        return {asked->state, asked->timestamp, asked->exit_code};
    });
}

} // namespace simulated_oxa
