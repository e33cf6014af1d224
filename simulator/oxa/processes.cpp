#include "simulator/oxa/processes.h"

#include <csignal>
#include <iostream>
#include <poll.h>
#include <unistd.h>

namespace simulated_oxa {

namespace {

constexpr int INTERNAL_ERROR = 125, CANNOT_EXECUTE = 126, DOES_NOT_EXIST = 127;

// Writes as much of text as fits without blocking, and removes it from text.
void write_some(const File &file, std::string &text) {
    // A writable pipe has room for at least this much.
    constexpr size_t SIZE = 4096;
    pollfd end{file.write_end, POLLOUT, 0};
    while (!text.empty() && ::poll(&end, 1, 0) == 1 && end.revents & POLLOUT) {
        const ssize_t written = ::write(file.write_end, text.data(), std::min(SIZE, text.size()));
        if (written <= 0)
            return;
        text.erase(0, size_t(written));
    }
}

// Bare names aren't looked up in PATH.
std::string get_executable(const Command &command) {
    return (fs::path(command.working_directory->content) / command.executable->content).lexically_normal();
}

} // namespace

Command find_command(const ObjectTable &objects, const json &arguments) {
    Command command{objects.find<String>(arguments["executable_string_id"]),
                    objects.find<List>(arguments["arguments_list_id"]),
                    objects.find<List>(arguments["environment_list_id"]),
                    objects.find<String>(arguments["working_directory_string_id"])};
    command.arguments->check_texts();
    command.environment->check_texts();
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
        process->sandbox.reset();
        process->state = QuorbOXA::PROCESS_STATE_KILLED;
        process->exit_code = SIGKILL;
    }
    leftovers_.clear();
}

void Processes::set_run(const std::string &name, const std::optional<std::vector<std::string>> &arguments,
                        const CannedRun &run) {
    for (const auto &[path, content] : run.files)
        files_.find(path); // throws for an invalid path now, not when the process ends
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
    if (!fs::exists(path)) // may be a command of the host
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
    if (!run && !start(*process))
        return process;
    running_.push_back(process);
    if (run) {
        process->canned = *run;
        process->pid = ++last_pid_;
        if (run->ends == CannedRun::Ends::at_once)
            let_end(process);
    }
    if (!running_.empty())
        device_.every("processes", 5ms, [this] { look_after_all(); });
    return process;
}

bool Processes::start(Process &process) {
    const Command &command = process.command;
    try {
        process.sandbox = std::make_unique<Sandbox>(
            Sandbox::Start{files_.root(),
                           get_executable(command),
                           command.arguments->texts(),
                           command.environment->texts(),
                           command.working_directory->content,
                           process.uid,
                           process.gid,
                           {process.in->read_end, process.out->write_end, process.errors->write_end}});
        process.pid = process.sandbox->pid();
        return true;
    } catch (const std::system_error &error) {
        std::cerr << "Could not run " << process.text() << ": " << error.what() << std::endl;
        process.state = QuorbOXA::PROCESS_STATE_ERROR;
        process.exit_code = INTERNAL_ERROR;
        return false;
    }
}

void Processes::change(Process &process, int state, int exit_code) {
    process.state = state;
    process.exit_code = exit_code;
    process.timestamp = uint64_t(std::time(nullptr));
    // Report it after the answer, so that the client knows the process.
    const json values = {process.id, state, process.timestamp, exit_code};
    after_answer(device_, [this, values] { device_.callback("CALLBACK_PROCESS_STATE_CHANGED", values); });
    if (!process.has_ended())
        return;
    if (process.on_end)
        after_answer(device_, process.on_end);
    after_answer(device_, on_look_);
    if (process.sandbox)
        leftovers_.push_back(std::move(process.sandbox));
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
    if (auto change = process->sandbox->take_change())
        this->change(*process, change->first, change->second);
}

void Processes::look_after_all() {
    for (const auto &process : std::vector(running_))
        look_after(process);
    std::erase_if(leftovers_, [](const auto &sandbox) { return sandbox->is_empty(); });
    if (running_.empty() && leftovers_.empty())
        device_.cancel("processes");
    on_look_();
}

void Processes::kill(Process &process, int signal) {
    if (process.has_ended())
        throw Failure{QuorbOXA::ERROR_CODE_INVALID_OPERATION};
    if (!process.canned)
        process.sandbox->signal(signal);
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
