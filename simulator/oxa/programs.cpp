#include "simulator/oxa/programs.h"

#include "simulator/oxa/escapes.h"

#include <QDateTime>
#include <fstream>
#include <numeric>
#include <regex>
#include <sstream>

namespace simulated_oxa {

namespace {

constexpr uint32_t BOARD_USER = 1000;
constexpr auto PAUSE_BETWEEN_RUNS = 1s; // of programs in start mode "always"
const std::string HOME = "/home/qn/programs/";
const std::string STREAMS[] = {"stdin", "stdout", "stderr"};

std::vector<std::string> split(const std::string &text, char separator) {
    std::vector<std::string> parts;
    std::istringstream stream(text);
    for (std::string part; std::getline(stream, part, separator);)
        parts.push_back(part);
    return parts;
}

} // namespace

std::shared_ptr<Program> Programs::find(const json &arguments) const {
    auto program = objects_.find<Program>(arguments["program_id"]);
    if (program->purged)
        throw Failure{QuorbOXA::ERROR_CODE_PROGRAM_IS_PURGED};
    return program;
}

std::shared_ptr<Program> Programs::make(const std::string &identifier) {
    auto program = objects_.make<Program>();
    program->root_directory = objects_.make<String>(HOME + identifier);
    program->command = {objects_.make<String>("/bin/false"), objects_.make<List>(), objects_.make<List>(),
                        objects_.make<String>(".")};
    program->message = objects_.make<String>("");
    program->scheduler_timestamp = uint64_t(std::time(nullptr));
    for (const char *folder : {"/bin", "/log"})
        files_.create_directory(HOME + identifier + folder, QuorbOXA::DIRECTORY_FLAG_RECURSIVE, 0755, BOARD_USER,
                                BOARD_USER);
    programs_.push_back(program);
    return program;
}

void Programs::save(const Program &program) {
    std::string text;
    auto add = [&](const std::string &key, const std::string &value) { text += key + " = " + escape(value) + "\n"; };
    auto add_list = [&](const std::string &key, const List &list) {
        add(key + ".length", std::to_string(list.items.size()));
        for (size_t i = 0; i < list.items.size(); ++i)
            add(key + ".item" + std::to_string(i), list.items[i]->text());
    };
    add("executable", program.command.executable->content);
    add_list("arguments", *program.command.arguments.get());
    add_list("environment", *program.command.environment.get());
    add("working_directory", program.command.working_directory->content);
    for (int stream : {Program::IN, Program::OUT, Program::ERRORS}) {
        const Program::Redirection &redirection = program.redirections[stream];
        add(STREAMS[stream] + "_redirection", std::to_string(redirection.kind));
        if (redirection.file_name)
            add(STREAMS[stream] + "_file_name", redirection.file_name->content);
    }
    add("start_mode", std::to_string(program.start_mode));
    add("continue_after_error", std::to_string(program.continue_after_error));
    add("start_interval", std::to_string(program.start_interval));
    if (program.start_fields)
        add("start_fields", program.start_fields->content);
    for (const auto &[name, value] : program.options)
        add("custom." + name->content, value->content);
    files_.put(program.root_directory->content + "/program.conf", text, 0644, BOARD_USER, BOARD_USER);
}

void Programs::read(Program &program, const std::string &text) {
    std::map<std::string, std::string> values;
    for (const std::string &line : split(text, '\n')) {
        const size_t equals = line.find('=');
        if (equals == std::string::npos)
            continue;
        std::string key = line.substr(0, line.find_last_not_of(' ', equals - 1) + 1);
        const std::string value = unescape(line.substr(std::min(line.find_first_not_of(' ', equals + 1), line.size())));
        if (key.starts_with("custom."))
            program.options.emplace_back(objects_.make<String>(key.substr(7)), objects_.make<String>(value));
        else
            values[std::move(key)] = value;
    }
    auto number = [&](const std::string &key) { return uint32_t(std::atoll(values[key].c_str())); };
    auto list = [&](const std::string &key) {
        std::vector<std::string> texts;
        for (uint32_t i = 0; i < number(key + ".length"); ++i)
            texts.push_back(values[key + ".item" + std::to_string(i)]);
        return objects_.make_list(texts);
    };
    auto string = [&](const std::string &key) {
        return values.contains(key) ? objects_.make<String>(values[key]) : nullptr;
    };
    if (values.contains("executable"))
        program.command = {string("executable"), list("arguments"), list("environment"),
                           objects_.make<String>(values["working_directory"])};
    for (int stream : {Program::IN, Program::OUT, Program::ERRORS})
        program.redirections[stream] = {int(number(STREAMS[stream] + "_redirection")),
                                        string(STREAMS[stream] + "_file_name")};
    program.start_mode = int(number("start_mode"));
    program.continue_after_error = number("continue_after_error");
    program.start_interval = number("start_interval");
    program.start_fields = string("start_fields");
}

void Programs::load() {
    std::error_code none;
    std::vector<fs::path> folders(fs::directory_iterator(files_.find(HOME), none), fs::directory_iterator());
    std::sort(folders.begin(), folders.end());
    for (const fs::path &folder : folders) {
        std::ifstream file(folder / "program.conf");
        if (!file)
            continue;
        const std::string identifier = folder.filename();
        auto program = make(identifier);
        program->identifier = objects_.make<String>(identifier);
        read(*program, std::string(std::istreambuf_iterator<char>(file), {}));
        set_schedule(program);
    }
}

void Programs::forget() {
    for (const auto &program : std::exchange(programs_, {}))
        device_.cancel("program " + program->identifier->content);
}

void Programs::purge(const std::shared_ptr<Program> &program, uint32_t cookie) {
    const std::string &identifier = program->identifier->content;
    if (cookie != std::accumulate(identifier.begin(), identifier.end(), uint32_t(0)))
        throw Failure{QuorbOXA::ERROR_CODE_INVALID_PARAMETER};
    program->purged = true;
    device_.cancel("program " + identifier);
    std::erase(programs_, program);
    auto remove = [folder = files_.find(program->root_directory->content)] {
        std::error_code ignored; // something may still write there
        fs::remove_all(folder, ignored);
    };
    if (program->process && !program->process->has_ended()) {
        program->process->on_end = remove;
        processes_.kill(*program->process, QuorbOXA::PROCESS_SIGNAL_KILL);
    }
    remove();
}

void Programs::set_scheduler_state(Program &program, int state, const std::string &message) {
    if (state == program.scheduler_state && message == program.message->content)
        return;
    program.scheduler_state = state;
    program.scheduler_timestamp = uint64_t(std::time(nullptr));
    if (message != program.message->content)
        program.message = objects_.make<String>(message);
    after_answer(device_,
                 [this, id = program.id] { device_.callback("CALLBACK_PROGRAM_SCHEDULER_STATE_CHANGED", id); });
}

void Programs::set_schedule(const std::shared_ptr<Program> &program) {
    device_.cancel("program " + program->identifier->content);
    if (program->start_mode == QuorbOXA::PROGRAM_START_MODE_NEVER)
        return set_scheduler_state(*program, QuorbOXA::PROGRAM_SCHEDULER_STATE_STOPPED);
    set_scheduler_state(*program, QuorbOXA::PROGRAM_SCHEDULER_STATE_RUNNING);
    const bool is_running = program->process && !program->process->has_ended();
    if (program->start_mode != QuorbOXA::PROGRAM_START_MODE_CRON && !is_running)
        start_in_time(program);
}

std::shared_ptr<Program> Programs::find_by_name(const std::string &identifier) const {
    for (const auto &program : programs_) {
        if (program->identifier->content == identifier)
            return program;
    }
    throw std::invalid_argument("The board has no program " + identifier);
}

void Programs::start_by_cron(const std::string &identifier) {
    auto program = find_by_name(identifier);
    if (program->start_mode != QuorbOXA::PROGRAM_START_MODE_CRON ||
        program->scheduler_state != QuorbOXA::PROGRAM_SCHEDULER_STATE_RUNNING)
        throw std::invalid_argument(identifier + " doesn't wait for a time");
    start_in_time(program);
}

void Programs::set_last_run(const std::string &identifier, int state, int exit_code) {
    auto program = find_by_name(identifier);
    program->process = objects_.make<Process>();
    program->process->command = program->command;
    program->process->uid = program->process->gid = BOARD_USER;
    program->process->in = program->process->out = program->process->errors = open_stream(*program, Program::IN, "");
    program->process->state = state;
    program->process->exit_code = exit_code;
    program->process->timestamp = program->process_timestamp = uint64_t(std::time(nullptr));
    after_answer(device_, [this, id = program->id] { device_.callback("CALLBACK_PROGRAM_PROCESS_SPAWNED", id); });
}

std::shared_ptr<File> Programs::open_stream(const Program &program, Program::Stream stream, const std::string &time) {
    const Program::Redirection &redirection = program.redirections[stream];
    const std::string root = program.root_directory->content;
    const std::string log = stream == Program::OUT ? "_stdout.log" : "_stderr.log";
    auto open = [&](const std::string &path, int flags) {
        return files_.open(objects_.make<String>(path), flags, 0644, BOARD_USER, BOARD_USER);
    };
    constexpr int WRITE = QuorbOXA::FILE_FLAG_WRITE_ONLY | QuorbOXA::FILE_FLAG_CREATE;
    switch (redirection.kind) {
    case QuorbOXA::PROGRAM_STDIO_REDIRECTION_PIPE:
        return files_.create_pipe(QuorbOXA::PIPE_FLAG_NON_BLOCKING_WRITE, 0);
    case QuorbOXA::PROGRAM_STDIO_REDIRECTION_FILE:
        return open(root + "/bin/" + redirection.file_name->content,
                    stream == Program::IN ? QuorbOXA::FILE_FLAG_READ_ONLY : WRITE | QuorbOXA::FILE_FLAG_TRUNCATE);
    case QuorbOXA::PROGRAM_STDIO_REDIRECTION_INDIVIDUAL_LOG:
        return open(root + "/log/" + time + log, WRITE);
    case QuorbOXA::PROGRAM_STDIO_REDIRECTION_CONTINUOUS_LOG:
        return open(root + "/log/continuous" + log, WRITE | QuorbOXA::FILE_FLAG_APPEND);
    default:
        return open("/dev/null", QuorbOXA::FILE_FLAG_READ_WRITE);
    }
}

void Programs::start(const std::shared_ptr<Program> &program) {
    const QDateTime now = QDateTime::currentDateTimeUtc();
    const std::string time =
        (now.toString("yyyy-MM-ddThhmmss") + '_' + QString::number(now.toMSecsSinceEpoch() * 1000)).toStdString();
    Command command = program->command;
    command.working_directory =
        objects_.make<String>(program->root_directory->content + "/bin/" + command.working_directory->content);
    auto out = open_stream(*program, Program::OUT, time);
    auto errors = program->redirections[Program::ERRORS].kind == QuorbOXA::PROGRAM_STDIO_REDIRECTION_STDOUT
                      ? out
                      : open_stream(*program, Program::ERRORS, time);
    auto process =
        processes_.spawn(command, BOARD_USER, BOARD_USER, open_stream(*program, Program::IN, time), out, errors);
    program->process = process;
    program->process_timestamp = uint64_t(std::time(nullptr));
    after_answer(device_, [this, id = program->id] { device_.callback("CALLBACK_PROGRAM_PROCESS_SPAWNED", id); });

    auto finish = [this, weak = std::weak_ptr(program)] {
        if (auto program = weak.lock())
            this->finish(program);
    };
    if (process->has_ended())
        after_answer(device_, finish);
    else
        process->on_end = finish;
}

void Programs::start_in_time(const std::shared_ptr<Program> &program) {
    try {
        start(program);
    } catch (const std::exception &error) {
        set_scheduler_state(*program, QuorbOXA::PROGRAM_SCHEDULER_STATE_STOPPED, error.what());
    }
}

void Programs::finish(const std::shared_ptr<Program> &program) {
    const Process &process = *program->process;
    if (!process.has_ended() || program->purged ||
        program->scheduler_state != QuorbOXA::PROGRAM_SCHEDULER_STATE_RUNNING)
        return;
    const bool succeeded = process.state == QuorbOXA::PROCESS_STATE_EXITED && process.exit_code == 0;
    if (!succeeded && !program->continue_after_error)
        return set_scheduler_state(*program, QuorbOXA::PROGRAM_SCHEDULER_STATE_STOPPED,
                                   "The last run failed with exit code " + std::to_string(process.exit_code));
    if (program->start_mode == QuorbOXA::PROGRAM_START_MODE_CRON)
        return;
    const bool is_always = program->start_mode == QuorbOXA::PROGRAM_START_MODE_ALWAYS;
    device_.after("program " + program->identifier->content,
                  is_always ? PAUSE_BETWEEN_RUNS : std::chrono::seconds(program->start_interval), [this, program] {
                      if (program->process->has_ended())
                          start_in_time(program);
                  });
}

void Programs::answer(Functions &functions) {
    auto hand_out = [this](const json &a, const AnyObject &object) {
        return objects_.hand_out(a["session_id"], object);
    };
    auto string = [this](const json &id) { return objects_.find<String>(id); };

    functions.on("get_programs", [=, this](const json &a) -> Values {
        return {hand_out(a, objects_.make<List>(std::vector<AnyObject>(programs_.begin(), programs_.end())))};
    });
    functions.on("define_program", [=, this](const json &a) -> Values {
        auto name = string(a["identifier_string_id"]);
        static const std::regex FORM("[a-zA-Z0-9_][a-zA-Z0-9._-]{2,}");
        if (!std::regex_match(name->content, FORM))
            throw Failure{QuorbOXA::ERROR_CODE_INVALID_PARAMETER};
        if (fs::exists(files_.find(HOME + name->content)))
            throw Failure{QuorbOXA::ERROR_CODE_ALREADY_EXISTS};
        auto program = make(name->content);
        program->identifier = name;
        save(*program);
        return {hand_out(a, program)};
    });
    functions.on("purge_program", [this](const json &a) { purge(find(a), a["cookie"]); });
    functions.on("get_program_identifier",
                 [=, this](const json &a) -> Values { return {hand_out(a, find(a)->identifier.get())}; });
    functions.on("get_program_root_directory",
                 [=, this](const json &a) -> Values { return {hand_out(a, find(a)->root_directory.get())}; });

    functions.on("set_program_command", [=, this](const json &a) {
        auto program = find(a);
        program->command = find_command(objects_, a);
        save(*program);
    });
    functions.on("get_program_command",
                 [this](const json &a) { return hand_out_command(objects_, a["session_id"], find(a)->command); });

    functions.on("set_program_stdio_redirection", [=, this](const json &a) {
        auto program = find(a);
        // Redirections that each stream doesn't support.
        static const std::vector<int> EXCLUDED[] = {{3, 4, 5}, {1, 5}, {1}};
        Program::Redirection redirections[3];
        for (int stream : {Program::IN, Program::OUT, Program::ERRORS}) {
            const std::string &name = STREAMS[stream];
            const int kind = a[name + "_redirection"];
            const auto &excluded = EXCLUDED[stream];
            if (kind > 5 || std::find(excluded.begin(), excluded.end(), kind) != excluded.end())
                throw Failure{QuorbOXA::ERROR_CODE_INVALID_PARAMETER};
            redirections[stream].kind = kind;
            if (kind == QuorbOXA::PROGRAM_STDIO_REDIRECTION_FILE)
                redirections[stream].file_name = string(a[name + "_file_name_string_id"]);
        }
        std::copy(std::begin(redirections), std::end(redirections), program->redirections);
        save(*program);
    });
    functions.on("get_program_stdio_redirection", [=, this](const json &a) {
        auto program = find(a);
        Values values;
        for (const Program::Redirection &redirection : program->redirections) {
            values.push_back(redirection.kind);
            values.push_back(hand_out(a, redirection.file_name.get()));
        }
        return values;
    });

    functions.on("set_program_schedule", [=, this](const json &a) {
        auto program = find(a);
        const int mode = a["start_mode"];
        if (mode > QuorbOXA::PROGRAM_START_MODE_CRON)
            throw Failure{QuorbOXA::ERROR_CODE_INVALID_PARAMETER};
        program->start_fields =
            mode == QuorbOXA::PROGRAM_START_MODE_CRON ? string(a["start_fields_string_id"]) : nullptr;
        program->start_mode = mode;
        program->continue_after_error = a["continue_after_error"];
        program->start_interval = a["start_interval"];
        save(*program);
        set_schedule(program);
    });
    functions.on("get_program_schedule", [=, this](const json &a) -> Values {
        auto program = find(a);
        return {program->start_mode, program->continue_after_error, program->start_interval,
                hand_out(a, program->start_fields.get())};
    });
    functions.on("get_program_scheduler_state", [=, this](const json &a) -> Values {
        auto program = find(a);
        return {program->scheduler_state, program->scheduler_timestamp, hand_out(a, program->message)};
    });
    functions.on("continue_program_schedule", [this](const json &a) {
        auto program = find(a);
        if (program->start_mode == QuorbOXA::PROGRAM_START_MODE_NEVER ||
            program->scheduler_state == QuorbOXA::PROGRAM_SCHEDULER_STATE_RUNNING)
            throw Failure{QuorbOXA::ERROR_CODE_INVALID_OPERATION};
        set_schedule(program);
    });
    functions.on("start_program", [this](const json &a) {
        auto program = find(a);
        if (program->process && !program->process->has_ended())
            throw Failure{QuorbOXA::ERROR_CODE_INVALID_OPERATION};
        start(program);
    });
    functions.on("get_last_spawned_program_process", [=, this](const json &a) -> Values {
        auto program = find(a);
        if (!program->process)
            throw Failure{QuorbOXA::ERROR_CODE_DOES_NOT_EXIST};
        return {hand_out(a, program->process), program->process_timestamp};
    });

    auto find_option = [](Program &program, const std::string &name) {
        return std::find_if(program.options.begin(), program.options.end(),
                            [&](const auto &option) { return option.first->content == name; });
    };
    functions.on("get_custom_program_option_names", [=, this](const json &a) -> Values {
        std::vector<AnyObject> names;
        for (const auto &option : find(a)->options)
            names.push_back(option.first.get());
        return {hand_out(a, objects_.make<List>(names))};
    });
    functions.on("set_custom_program_option_value", [=, this](const json &a) {
        auto program = find(a);
        auto name = string(a["name_string_id"]), value = string(a["value_string_id"]);
        if (auto option = find_option(*program, name->content); option != program->options.end())
            option->second = value;
        else
            program->options.emplace_back(name, value);
        save(*program);
    });
    functions.on("get_custom_program_option_value", [=, this](const json &a) -> Values {
        auto program = find(a);
        auto option = find_option(*program, string(a["name_string_id"])->content);
        if (option == program->options.end())
            throw Failure{QuorbOXA::ERROR_CODE_DOES_NOT_EXIST};
        return {hand_out(a, option->second.get())};
    });
    functions.on("remove_custom_program_option", [=, this](const json &a) {
        auto program = find(a);
        auto option = find_option(*program, string(a["name_string_id"])->content);
        if (option == program->options.end())
            throw Failure{QuorbOXA::ERROR_CODE_DOES_NOT_EXIST};
        program->options.erase(option);
        save(*program);
    });
}

} // namespace simulated_oxa
