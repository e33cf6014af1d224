#include "oxa/board/program.h"

#include <numeric>

#include "oxa/board/clean_up.h"
#include "oxa/board/text.h"

namespace oxa {

// The board returns the id 0 for texts that don't apply to a program.
static QString text_if_any(const Object &string) {
    return string.id() == 0 ? QString() : readable_text_of(string);
}

// Texts read from a program may contain replacement characters. Writing them back would destroy the original.
static void check_writable(const QStringList &texts) {
    for (const QString &text : texts) {
        if (text.contains(QChar::ReplacementCharacter))
            throw std::runtime_error("\"" + text.toStdString() + "\" is not UTF-8 encoded on the board");
    }
}

QString ProgramOptions::text(const QString &name, const QString &fallback) const {
    return values_.value(name, fallback);
}

qint64 ProgramOptions::number(const QString &name, qint64 fallback) const {
    bool is_number;
    const qint64 number = values_.value(name).toLongLong(&is_number);
    return is_number ? number : fallback;
}

bool ProgramOptions::flag(const QString &name, bool fallback) const {
    const QString text = values_.value(name);
    return text == "true" || (fallback && text != "false");
}

QStringList ProgramOptions::texts(const QString &name, const QStringList &fallback) const {
    bool is_number;
    const qint64 length = values_.value(name + ".length").toLongLong(&is_number);
    if (!is_number)
        return fallback;
    QStringList texts;
    for (qint64 index = 0; index < length; index++) {
        const auto item = values_.find(name + ".item" + QString::number(index));
        if (item == values_.end())
            return fallback;
        texts << *item;
    }
    return texts;
}

std::vector<Program> Program::all(const Session &session) {
    const auto items = items_of(session.get("Could not get programs list object", &QuorbOXA::get_programs));
    return {items.begin(), items.end()};
}

// Finds a program without options, i.e. a new one: older programs may have the same identifier.
static std::optional<Program> find_new(const Session &session, const QString &identifier) {
    for (const Program &program : Program::all(session)) {
        if (program.identifier() == identifier && program.options().is_empty())
            return program;
    }
    return {};
}

Program Program::define(const Session &session, const QString &identifier) {
    const Object name = on_board(session, identifier);
    return make_or_undo(
        session,
        [&] {
            const auto answer =
                session.call_once("Could not define program object", &QuorbOXA::define_program, name.id());
            return Program({session, answer.program_id});
        },
        [&] { return find_new(session, identifier); }, [](const Program &program) { program.purge(); });
}

void Program::purge() const {
    const auto characters = identifier().toUcs4();
    const auto cookie = std::accumulate(characters.begin(), characters.end(), std::uint32_t(0));
    call("Could not purge program object %1", &QuorbOXA::purge_program, cookie);
}

QString Program::identifier() const {
    return text_of(get("Could not get identifier of program object %1", &QuorbOXA::get_program_identifier));
}

QString Program::root_directory() const {
    return text_of(get("Could not get root directory of program object %1", &QuorbOXA::get_program_root_directory));
}

ProgramOptions Program::options() const {
    QMap<QString, QString> values;
    for (const Object &name : items_of(get("Could not get list of custom option names of program object %1",
                                           &QuorbOXA::get_custom_program_option_names)))
        values[readable_text_of(name)] = readable_text_of(get("Could not get custom option value of program object %1",
                                                              &QuorbOXA::get_custom_program_option_value, name.id()));
    return ProgramOptions(values);
}

ProgramInfo Program::info() const {
    ProgramInfo info;
    info.identifier = identifier();
    info.root_directory = root_directory();
    info.command =
        CommandObjects(session(), call("Could not get command of program object %1", &QuorbOXA::get_program_command))
            .read();

    const auto streams =
        call("Could not get stdio redirection of program object %1", &QuorbOXA::get_program_stdio_redirection);
    const Object input(session(), streams.stdin_file_name_string_id),
        output(session(), streams.stdout_file_name_string_id), errors(session(), streams.stderr_file_name_string_id);
    info.input = {streams.stdin_redirection, text_if_any(input)};
    info.output = {streams.stdout_redirection, text_if_any(output)};
    info.errors = {streams.stderr_redirection, text_if_any(errors)};

    const auto schedule = call("Could not get schedule of program object %1", &QuorbOXA::get_program_schedule);
    info.schedule = {schedule.start_mode, schedule.continue_after_error, schedule.start_interval,
                     text_if_any(Object(session(), schedule.start_fields_string_id))};
    info.options = options();
    return info;
}

ProgramStatus Program::status() const {
    const auto scheduler =
        call("Could not get scheduler state of program object %1", &QuorbOXA::get_program_scheduler_state);
    return {scheduler.state, qint64(scheduler.timestamp), text_if_any(Object(session(), scheduler.message_string_id)),
            last_run()};
}

std::optional<ProgramStatus::Run> Program::last_run() const {
    try {
        const auto last = call("Could not get last spawned process of program object %1",
                               &QuorbOXA::get_last_spawned_program_process);
        const Process process(Object(session(), last.process_id));
        return ProgramStatus::Run{process, process.state(), qint64(last.timestamp)};
    } catch (const BoardError &error) {
        if (error.code != QuorbOXA::ERROR_CODE_DOES_NOT_EXIST)
            throw;
        return {};
    }
}

void Program::set_command(const Command &command) const {
    check_writable(QStringList{command.executable, command.working_directory} + command.arguments +
                   command.environment);
    const CommandObjects objects(session(), command);
    call("Could not set command for program object %1", &QuorbOXA::set_program_command, objects.executable.id(),
         objects.arguments.id(), objects.environment.id(), objects.working_directory.id());
}

void Program::set_redirections(const Redirection &input, const Redirection &output, const Redirection &errors) const {
    check_writable({input.file_name, output.file_name, errors.file_name});
    const auto file_name = [this](const Redirection &redirection) {
        return redirection.kind == QuorbOXA::PROGRAM_STDIO_REDIRECTION_FILE ? on_board(session(), redirection.file_name)
                                                                            : Object(session(), 0);
    };
    const Object input_name = file_name(input), output_name = file_name(output), errors_name = file_name(errors);
    call("Could not set stdio redirection for program object %1", &QuorbOXA::set_program_stdio_redirection, input.kind,
         input_name.id(), output.kind, output_name.id(), errors.kind, errors_name.id());
}

void Program::set_schedule(const Schedule &schedule) const {
    check_writable({schedule.fields});
    const Object fields = schedule.start_mode == QuorbOXA::PROGRAM_START_MODE_CRON
                              ? on_board(session(), schedule.fields)
                              : Object(session(), 0);
    call("Could not set schedule for program object %1", &QuorbOXA::set_program_schedule, schedule.start_mode,
         schedule.continue_after_error, schedule.interval, fields.id());
}

void Program::set_option(const QString &name, const QVariant &value) const {
    if (value.type() == QVariant::StringList) {
        const QStringList items = value.toStringList();
        for (int index = 0; index < items.size(); index++)
            set_option(name + ".item" + QString::number(index), items[index]);
        return set_option(name + ".length", items.size()); // last, so that a reader finds all the items
    }
    check_writable({value.toString()});
    call("Could not set custom option for program object %1", &QuorbOXA::set_custom_program_option_value,
         on_board(session(), name).id(), on_board(session(), value.toString()).id());
}

void Program::start() const {
    const auto before = last_run();
    session().retry([this] { call_once("Could not start program object %1 now", &QuorbOXA::start_program); },
                    [&] {
                        const auto now = last_run();
                        return now && (!before || now->process.id() != before->process.id());
                    });
}

void Program::continue_schedule() const {
    session().retry(
        [this] {
            call_once("Could not continue schedule of program object %1 now", &QuorbOXA::continue_program_schedule);
        },
        [this] { return status().scheduler_state == QuorbOXA::PROGRAM_SCHEDULER_STATE_RUNNING; });
}

} // namespace oxa
