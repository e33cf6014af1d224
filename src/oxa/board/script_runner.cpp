#include "oxa/board/script_runner.h"

#include <map>
#include <mutex>
#include <variant>

#include <zlib.h>

#include <QDir>
#include <QRegularExpression>

#include "core/utf8.h"
#include "oxa/board/clean_up.h"

static const QString PACKED_SCRIPTS = ":/oxa/scripts/";

static QFileInfoList list_scripts() {
    Q_INIT_RESOURCE(oxa_scripts);
    return QDir(PACKED_SCRIPTS).entryInfoList();
}

// A script is uploaded as a single file. Therefore, "from prelude import *" is replaced by the content of prelude.py,
// and "packed_text('name')" by that of the named file, as a string literal.
static QByteArray read_script(const QString &file_name) {
    static const QRegularExpression REFERENCE("^from (\\w+) import \\*\n|packed_text\\('(.+?)'\\)",
                                              QRegularExpression::MultilineOption);
    QFile source(PACKED_SCRIPTS + file_name);
    source.open(QIODevice::ReadOnly);
    const QString text = source.readAll();
    QString content;
    int end = 0;
    for (auto references = REFERENCE.globalMatch(text); references.hasNext();) {
        const QRegularExpressionMatch reference = references.next();
        content += text.midRef(end, reference.capturedStart() - end);
        if (reference.capturedLength(1) > 0)
            content += read_script(reference.captured(1) + ".py");
        else // a JSON string is a valid Python literal, too
            content += 'u' + QString::fromStdString(
                                 nlohmann::json(read_script(reference.captured(2)).toStdString()).dump(-1, ' ', true));
        end = reference.capturedEnd();
    }
    return (content + text.midRef(end)).toUtf8();
}

namespace oxa {

static const QString FOLDER = "/usr/local/scripts/";
static const QStringList ENVIRONMENT = {"LANG=en_US.UTF-8",
                                        "PATH=/usr/local/sbin:/usr/local/bin:/usr/sbin:/usr/bin:/sbin:/bin"};
static constexpr int PIPE_SIZE = 1 << 20;
static constexpr int MAX_OUTPUT = 1 << 24; // the rest stays in the pipe, and the script blocks until it is killed
static constexpr int MAX_UNPACKED = 1 << 27;
static constexpr int MAX_DEPTH = 200; // maximum nesting of JSON, which is processed recursively

static QString error_text(std::optional<int> exit_code, const QString &text) {
    if (!exit_code)
        return "Script error 100X: " + text;
    const QString trimmed = text.trimmed();
    return QString("Script error %1: ").arg(*exit_code) + (trimmed.isEmpty() ? "<empty error message>" : trimmed);
}

ScriptError::ScriptError(const QString &text, std::optional<int> exit_code)
    : std::runtime_error(error_text(exit_code, text).toStdString()), exit_code(exit_code) {}

// Runs one step, and turns its exceptions into ScriptError. In the message, %1 is the script's name and %2 the reason.
template <class F> static auto attempt(const char *message, const QString &name, F f) {
    try {
        return f();
    } catch (const SessionEnded &) {
        throw;
    } catch (const std::exception &reason) {
        throw ScriptError(QString(message).arg(name, reason.what()));
    }
}

// The library could count along while it parses, but then needs forty times as long for a list of a few megabytes.
static bool is_too_deep(const char *json, const char *end) {
    int depth = 0;
    bool in_text = false;
    for (; json < end && depth <= MAX_DEPTH; json++) {
        if (in_text && *json == '\\')
            json++; // skip the escaped character
        else if (*json == '"')
            in_text = !in_text;
        else if (!in_text)
            depth += (*json == '[' || *json == '{') - (*json == ']' || *json == '}');
    }
    return depth > MAX_DEPTH;
}

template <class Json> static Json parse(const char *begin, const char *end) {
    return is_too_deep(begin, end) ? Json(Json::value_t::discarded) : Json::parse(begin, end, nullptr, false);
}

static nlohmann::json unpack(const QByteArray &packed) {
    QByteArray text;
    uLongf size = 0;
    int result = Z_BUF_ERROR; // not enough room
    for (int room = 1 << 20; result == Z_BUF_ERROR && room <= MAX_UNPACKED; room *= 2) {
        text.resize(room);
        size = room;
        result = uncompress(reinterpret_cast<Bytef *>(text.data()), &size,
                            reinterpret_cast<const Bytef *>(packed.data()), packed.size());
    }
    if (result == Z_OK) {
        if (auto json = parse<nlohmann::json>(text.data(), text.data() + size); !json.is_discarded())
            return json;
    }
    throw std::runtime_error("Received invalid data");
}

struct ScriptRunner::Output {
    int exit_code;
    QByteArray output, errors;
};

// Upload state of a script. After a failure the script is uploaded again, in case that helps, but never while another
// run may still be reading it.
struct ScriptRunner::Script {
    explicit Script(const QFileInfo &file) : name(file.baseName()), file_name(file.fileName()) {}

    const QString name, file_name;
    std::mutex mutex; // held during an upload, so that other runs of the script wait for it
    Upload latest_upload;
    std::weak_ptr<const void> upload_in_use;
};

struct ScriptRunner::Scripts {
    Scripts() {
        for (const QFileInfo &file : list_scripts())
            by_name.try_emplace(file.baseName(), file);
    }

    std::map<QString, Script> by_name;

    std::mutex mutex;
    std::optional<File> no_input; // /dev/null, the stdin of all scripts
};

ScriptRunner::ScriptRunner(const Session &session) : session_(session), scripts_(std::make_shared<Scripts>()) {}

QString ScriptRunner::run(const QString &name, const QStringList &arguments, const ScriptOptions &options) const {
    const ScriptResult result = execute(name, arguments, options);
    if (result.exit_code != 0)
        throw ScriptError(options.join_errors ? result.output : result.errors, result.exit_code);
    return result.output;
}

nlohmann::ordered_json ScriptRunner::run_json(const QString &name, const QStringList &arguments,
                                              const ScriptOptions &options) const {
    const std::string text = run(name, arguments, options).toStdString();
    return parse<nlohmann::ordered_json>(text.data(), text.data() + text.size());
}

nlohmann::json ScriptRunner::run_packed(const QString &name, const QStringList &arguments,
                                        const ScriptOptions &options) const {
    const Output result = execute_raw(name, arguments, options);
    if (result.exit_code != 0)
        throw ScriptError(decode_utf8(result.errors).value_or("<error message not UTF-8 encoded>"), result.exit_code);

    return unpack(result.output);
}

ScriptResult ScriptRunner::execute(const QString &name, const QStringList &arguments,
                                   const ScriptOptions &options) const {
    const Output result = execute_raw(name, arguments, options);
    const auto decode = [&](const QByteArray &bytes, const char *stream) {
        const auto text = decode_utf8(bytes);
        if (!text)
            throw ScriptError(
                QString("Could not decode %1 for script \"%2\" as UTF-8: Invalid bytes").arg(stream, name));
        return *text;
    };
    return {result.exit_code, decode(result.output, "stdout"), decode(result.errors, "stderr")};
}

ScriptRunner::Output ScriptRunner::execute_raw(const QString &name, const QStringList &arguments,
                                               const ScriptOptions &options) const {
    const auto found = scripts_->by_name.find(name);
    if (found == scripts_->by_name.end())
        throw ScriptError(QString("Script \"%1\" is unknown").arg(name));
    Script &script = found->second;
    try {
        const Upload upload = ensure_upload(script);
        return execute(script, arguments, options);
    } catch (const std::exception &) {
        const std::lock_guard lock(script.mutex);
        script.latest_upload.reset();
        throw;
    }
}

ScriptRunner::Upload ScriptRunner::ensure_upload(Script &script) const {
    const std::lock_guard lock(script.mutex);
    if (const Upload upload = script.upload_in_use.lock())
        return upload;
    const QByteArray content = read_script(script.file_name);

    // A file that is open for writing can't be run. fresh() makes sure that it is closed, even if its id is lost.
    const File file = attempt("Could not async-initialize script \"%1\": %2", script.name,
                              [&] { return File::create(session_.fresh(), FOLDER + script.file_name, 0755); });
    attempt("Could not async-write script \"%1\": %2", script.name, [&] {
        file.write(content);
        file.check_length(content.size());
    });
    script.latest_upload = std::make_shared<const std::monostate>();
    script.upload_in_use = script.latest_upload;
    return script.latest_upload;
}

ScriptRunner::Output ScriptRunner::execute(const Script &script, const QStringList &arguments,
                                           const ScriptOptions &options) const {
    const auto [output, errors] = attempt("Could not create pipes for script \"%1\": %2", script.name, [&] {
        const File output = File::pipe(session_, PIPE_SIZE);
        return std::pair(output, options.join_errors ? output : File::pipe(session_, PIPE_SIZE));
    });
    const Process process = attempt("Could not execute script \"%1\": %2", script.name, [&] {
        return start({FOLDER + script.file_name, arguments, ENVIRONMENT + options.environment}, options.user,
                     {no_input(), output, errors});
    });

    Output result{};
    std::optional<ScriptError> lost; // failure to read the output; thrown at the end, because the script still runs
    const auto empty = [&](const File &pipe, QByteArray &text, const char *message) {
        try {
            attempt(message, script.name, [&] { text += pipe.read(MAX_OUTPUT - text.size()); });
        } catch (const ScriptError &error) {
            lost.emplace(error);
        }
    };
    // A script blocks while one of its pipes is full.
    const auto empty_pipes = [&] {
        const int before = result.output.size() + result.errors.size();
        empty(output, result.output, "Could not read stdout for script \"%1\": %2");
        if (!options.join_errors)
            empty(errors, result.errors, "Could not read stderr for script \"%1\": %2");
        return result.output.size() + result.errors.size() > before;
    };
    const ProcessState end =
        attempt("Could not execute script \"%1\": %2", script.name, [&] { return process.wait_or_kill(empty_pipes); });
    if (end.state != QuorbOXA::PROCESS_STATE_EXITED)
        throw ScriptError(QString("Script \"%1\" in wrong state: %2 (exit-code %3)")
                              .arg(script.name)
                              .arg(end.state)
                              .arg(end.exit_code));
    empty_pipes();
    if (lost && end.exit_code == 0)
        throw *lost;
    result.exit_code = end.exit_code;
    return result;
}

// The script may be running even if the answer was late or lost. find() recognizes it by its output pipe.
Process ScriptRunner::start(const Command &command, int user, const StandardStreams &streams) const {
    const auto find = [&]() -> std::optional<Process> {
        for (const Process &process : Process::all(session_)) {
            if (process.streams().output.id() == streams.output.id())
                return process;
        }
        return {};
    };
    return make_or_undo(
        session_, [&] { return Process::start(session_, command, user, streams); }, find,
        [](const Process &process) { process.kill(); });
}

File ScriptRunner::no_input() const {
    const std::lock_guard lock(scripts_->mutex);
    if (!scripts_->no_input)
        scripts_->no_input = File::open(session_, "/dev/null");
    return *scripts_->no_input;
}

} // namespace oxa
