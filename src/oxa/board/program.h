#pragma once

#include <array>
#include <optional>

#include <QMap>
#include <QVariant>

#include "oxa/board/process.h"

namespace oxa {

// Options stored with a program, as text. Getters return the fallback for a missing or invalid value.
class ProgramOptions {
public:
    explicit ProgramOptions(QMap<QString, QString> values = {}) : values_(std::move(values)) {}

    QString text(const QString &name, const QString &fallback = {}) const;
    qint64 number(const QString &name, qint64 fallback = 0) const;
    bool flag(const QString &name, bool fallback = false) const;
    QStringList texts(const QString &name, const QStringList &fallback = {}) const;
    bool is_empty() const { return values_.isEmpty(); }

private:
    QMap<QString, QString> values_;
};

struct Redirection {
    int kind = QuorbOXA::PROGRAM_STDIO_REDIRECTION_DEV_NULL;
    QString file_name = {}; // for REDIRECTION_FILE only, relative to the program's folder "bin"
};

struct Schedule {
    int start_mode = QuorbOXA::PROGRAM_START_MODE_NEVER;
    bool continue_after_error = false;
    std::uint32_t interval = 0; // in seconds
    QString fields = {};        // for START_MODE_CRON only
};

struct ProgramInfo {
    QString identifier, root_directory;
    Command command; // its working directory is relative to the folder "bin"
    Redirection input, output, errors;
    Schedule schedule;
    ProgramOptions options;
};

struct ProgramStatus {
    int scheduler_state; // QuorbOXA::PROGRAM_SCHEDULER_STATE_...
    qint64 scheduler_timestamp;
    QString scheduler_message; // empty without an error

    struct Run {
        Process process;
        ProcessState state;
        qint64 timestamp; // of its start
    };
    std::optional<Run> last_run;
};

// A program that the board stores and starts. on_change() reports new processes and changes of the scheduler. For state
// changes of the last process, use on_change() of that process.
class Program : public Object {
public:
    explicit Program(Object object) : Object(std::move(object)) {}

    static std::vector<Program> all(const Session &session);
    static Program define(const Session &session, const QString &identifier); // undone if the job is stopped meanwhile
    void purge() const;                                                       // deletes its files, too

    QString identifier() const;
    QString root_directory() const;
    ProgramOptions options() const;
    ProgramInfo info() const;
    ProgramStatus status() const;
    std::optional<ProgramStatus::Run> last_run() const;

    void set_command(const Command &command) const;
    void set_redirections(const Redirection &input, const Redirection &output, const Redirection &errors) const;
    void set_schedule(const Schedule &schedule) const;
    void set_option(const QString &name, const QVariant &value) const; // value may also be a flag or a QStringList

    void start() const;
    void continue_schedule() const;
};

} // namespace oxa
