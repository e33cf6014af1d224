#include "oxa/programs/archive/program_archive.h"

#include <memory>

#include <archive.h>
#include <archive_entry.h>

#include <QFile>
#include <QRegularExpression>

#include "core/attempt.h"
#include "core/job.h"
#include "core/utf8.h"
#include "oxa/programs/program_texts.h"

namespace oxa {

namespace {

constexpr int MAX_CONFIGURATION = 1 << 20;

// Reads a gzip-compressed tar archive from beginning to end.
class ArchiveReader {
public:
    explicit ArchiveReader(const QString &path) : archive_(archive_read_new(), archive_read_free) {
        archive_read_support_filter_gzip(archive_.get());
        archive_read_support_format_tar(archive_.get());
        check(archive_read_open_filename(archive_.get(), QFile::encodeName(path).constData(), 1 << 16));
    }

    // Returns false at the end of the archive. name is empty if it can't be converted to text.
    bool next_member(QString &name) {
        check_job();
        const int result = check(archive_read_next_header(archive_.get(), &entry_));
        if (archive_filter_code(archive_.get(), 0) != ARCHIVE_FILTER_GZIP)
            throw std::runtime_error("The file is not compressed with gzip");
        name = result == ARCHIVE_EOF ? "" : archive_entry_pathname(entry_);
        return result != ARCHIVE_EOF;
    }

    // Reads the content of the current member. Throws if it is longer than max_length.
    QByteArray read(int max_length) {
        QByteArray data(max_length + 1, 0);
        const auto length = archive_read_data(archive_.get(), data.data(), size_t(data.size()));
        if (length < 0)
            fail();
        data.resize(int(length));
        if (data.size() > max_length)
            throw std::runtime_error("The file is too large");
        return data;
    }

private:
    // Ignores warnings, e.g. about a name that this computer can't represent.
    int check(int result) const {
        if (result < ARCHIVE_OK && result != ARCHIVE_WARN)
            fail();
        return result;
    }
    [[noreturn]] void fail() const {
        const char *text = archive_error_string(archive_.get());
        throw std::runtime_error(text ? text : "Damaged archive");
    }

    std::unique_ptr<struct archive, decltype(&archive_read_free)> archive_;
    archive_entry *entry_ = nullptr;
};

// Decodes the escape sequences that the board's API daemon writes. Returns nullopt if one is invalid.
std::optional<QString> decode_escapes(const QString &text) {
    static const QRegularExpression ESCAPE(R"(\\(?:([\\nrt])|x([0-9a-fA-F]{2})|u([0-9a-fA-F]{4})|U([0-9a-fA-F]{8})|))");
    static const QMap<QString, QString> LETTERS{{"\\", "\\"}, {"n", "\n"}, {"r", "\r"}, {"t", "\t"}};
    QString decoded;
    int end = 0;
    for (auto escapes = ESCAPE.globalMatch(text); escapes.hasNext();) {
        const QRegularExpressionMatch escape = escapes.next();
        decoded += text.midRef(end, escape.capturedStart() - end);
        end = escape.capturedEnd();
        if (escape.lastCapturedIndex() == 0)
            return {};
        const QString value = escape.captured(escape.lastCapturedIndex());
        if (escape.lastCapturedIndex() == 1) {
            decoded += LETTERS[value];
            continue;
        }
        const uint character = value.toUInt(nullptr, 16);
        if (character > QChar::LastValidCodePoint)
            return {};
        decoded += QChar::requiresSurrogates(character) ? QString::fromUcs4(&character, 1) : QChar(character);
    }
    return decoded + text.midRef(end);
}

// Parses lines such as "custom.name = Blink", and ignores invalid ones.
ProgramOptions parse_configuration(const QByteArray &configuration) {
    QMap<QString, QString> options;
    for (const QByteArray &bytes : configuration.split('\n')) {
        const QString line = decode_utf8(bytes).value_or("");
        for (const QString name : {"name", "language", "first_upload"}) {
            const QString start = "custom." + name + " =";
            if (!line.startsWith(start))
                continue;
            const auto value = decode_escapes(line.mid(start.size()).trimmed());
            if (value && (name != "language" || find_language(*value)))
                options[name] = value->left(LONGEST_PROGRAM_NAME);
        }
    }
    return ProgramOptions(options);
}

} // namespace

std::vector<ListedProgram> list_programs(const Session &session) {
    std::vector<ListedProgram> programs;
    for (const Program &program : Program::all(session))
        programs.push_back({program.identifier(), program.options()});
    return programs;
}

std::vector<ListedProgram> read_program_archive(const QString &path) {
    static const QRegularExpression CONFIGURATION(
        R"(\Aprograms/([^/]{1,255})/program\.conf\z)"); // 255 is the limit for file names
    const auto open = [&] { return ArchiveReader(path); };
    ArchiveReader archive = attempt("Could not open archive:\n\n", open);
    std::vector<ListedProgram> programs;
    std::optional<QByteArray> version;
    QString name;
    while (attempt("Could not open archive:\n\n", [&] { return archive.next_member(name); })) {
        const auto read = [&](int max_length) {
            return attempt("Could not extract " + name + ":\n\n", [&] { return archive.read(max_length); });
        };
        if (name == "qnrqa-version")
            version = read(100);
        else if (const auto match = CONFIGURATION.match(name); match.hasMatch())
            programs.push_back({match.captured(1), parse_configuration(read(MAX_CONFIGURATION))});
    }
    if (!version)
        throw std::runtime_error("Could not extract qnrqa-version:\n\nThe archive does not contain this file");
    if (*version != "1")
        throw std::runtime_error("Unknown qnrqa-version " + version->toStdString());
    return programs;
}

} // namespace oxa
