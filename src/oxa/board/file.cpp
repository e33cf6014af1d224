#include "oxa/board/file.h"

#include <algorithm>

#include <QFile>

#include "core/attempt.h"
#include "core/file_writing.h"
#include "core/job.h"
#include "core/utf8.h"
#include "oxa/board/text.h"

using namespace std::chrono_literals;

namespace oxa {

// Transfers run in bursts of 50 packets. The viewer only waits for the board after each burst.
static constexpr int READ_BURST = 50 * 60;
static constexpr int WRITE_CHUNK = 61, WRITE_BURST = 50 * WRITE_CHUNK;
static constexpr auto BURST_TIME_LIMIT = 10s; // a memory card may be busy for a while

static constexpr qint64 BLOCK = 10'000'000;      // bytes of a copied file in memory at once
static constexpr qint64 PROGRESS_STEP = 102'400; // in bytes; more progress reports would flood the GUI thread

static void tell(const Progress &progress, qint64 before, qint64 now) {
    if (progress && before / PROGRESS_STEP != now / PROGRESS_STEP)
        progress(now);
}

// Waits for the report on a burst. Throws Error if it is still missing after the board has answered a later request.
static void wait_for_board(const Session &session, const QString &message, const std::function<bool()> &is_done) {
    if (session.wait(BURST_TIME_LIMIT, is_done))
        return;
    session.retry([&] { return session.keep_alive(); });
    if (!session.wait(0s, is_done))
        throw Error(Error::TIMEOUT, message.toStdString() + " in time");
}

static File open_file(const Session &session, const QString &path, int flags, int permissions, int owner) {
    const Object name = on_board(session, path);
    const auto open = [&] {
        const auto answer = session.call_once("Could not open file object", &QuorbOXA::open_file, name.id(),
                                              flags | QuorbOXA::FILE_FLAG_NON_BLOCKING, permissions, owner, owner);
        return File({session, answer.file_id}, path);
    };
    const int exclusive = QuorbOXA::FILE_FLAG_EXCLUSIVE;
    const bool is_made_once = (flags & (exclusive | QuorbOXA::FILE_FLAG_REPLACE)) == exclusive;
    return is_made_once ? open() : session.retry(open);
}

File File::open(const Session &session, const QString &path) {
    return open_file(session, path, QuorbOXA::FILE_FLAG_READ_ONLY, 0, ROOT);
}

File File::create(const Session &session, const QString &path, int permissions, int owner, int more_flags) {
    return open_file(session, path, QuorbOXA::FILE_FLAG_WRITE_ONLY | QuorbOXA::FILE_FLAG_CREATE | more_flags,
                     permissions, owner);
}

File File::pipe(const Session &session, qint64 size) {
    return File(session.get("Could not create pipe object", &QuorbOXA::create_pipe,
                            QuorbOXA::PIPE_FLAG_NON_BLOCKING_READ, size));
}

FileInfo File::info() const {
    const auto answer = call("Could not get information for file object %1", &QuorbOXA::get_file_info);
    if (answer.type != QuorbOXA::FILE_TYPE_PIPE)
        Object(session(), answer.name_string_id); // releases the name, which isn't needed
    return {answer.type,
            answer.permissions,
            answer.uid,
            answer.gid,
            qint64(answer.length),
            qint64(answer.access_timestamp),
            qint64(answer.modification_timestamp),
            qint64(answer.status_change_timestamp)};
}

QByteArray File::read(qint64 length, const Progress &progress) const {
    const QString message = QString("Could not read from file object %1").arg(id());
    QByteArray data;
    int code = QuorbOXA::ERROR_CODE_SUCCESS;
    bool ended = false;
    const auto listener = session().listen(Topic::read, id(), [&](const Report &report) {
        code = report.code;
        ended = code != QuorbOXA::ERROR_CODE_SUCCESS || report.length == 0;
        if (!ended)
            data.append(reinterpret_cast<const char *>(report.data.data()), report.length);
        return ended || data.size() % READ_BURST == 0 || data.size() == length;
    });
    do {
        check_job(); // only between bursts: the rest of one would reach the next reader
        const qint64 before = data.size(), after = std::min<qint64>(length, before + READ_BURST);
        session().send(&QuorbOXA::read_file_async, id(), after - before);
        wait_for_board(session(), message, [&] { return ended || data.size() >= after; });
        if (code != QuorbOXA::ERROR_CODE_SUCCESS)
            throw BoardError(message, code);
        tell(progress, before, data.size());
    } while (!ended && data.size() < length);
    return data;
}

void File::write(const QByteArray &data, const Progress &progress) const {
    const QString message = QString("Could not write to file object %1").arg(id());
    std::optional<Report> reported; // guarded by the lock that notes and conditions run under
    const auto listener = session().listen(Topic::written, id(), [&](const Report &report) {
        reported = report;
        return true;
    });
    const auto chunk_at = [&](qint64 offset) {
        std::array<std::uint8_t, WRITE_CHUNK> chunk{};
        std::copy_n(data.begin() + offset, std::min<qint64>(WRITE_CHUNK, data.size() - offset), chunk.begin());
        return chunk;
    };

    qint64 done = 0;
    do {
        check_job();
        const qint64 before = done, end = std::min<qint64>(data.size(), before + WRITE_BURST);
        for (; end - done > WRITE_CHUNK; done += WRITE_CHUNK)
            session().send(&QuorbOXA::write_file_unchecked, id(), chunk_at(done), WRITE_CHUNK);
        session().send(&QuorbOXA::write_file_async, id(), chunk_at(done), end - done);
        Report confirmation;
        wait_for_board(session(), message, [&] {
            if (!reported)
                return false;
            confirmation = *std::exchange(reported, std::nullopt);
            return true;
        });
        if (confirmation.code != QuorbOXA::ERROR_CODE_SUCCESS)
            throw BoardError(message, confirmation.code);
        if (confirmation.length == 0 && end > done)
            throw BoardError(message, QuorbOXA::ERROR_CODE_UNKNOWN_ERROR);
        done += confirmation.length;
        tell(progress, before, done);
    } while (done < data.size());
}

void File::check_length(qint64 length) const {
    if (const qint64 found = info().length; found != length)
        throw std::runtime_error(QString("Only %1 of %2 bytes have arrived")
                                     .arg(std::min(found, length))
                                     .arg(std::max(found, length))
                                     .toStdString());
}

qint64 File::seek(qint64 offset, int origin) const {
    return qint64(
        call("Could not set position of file object %1", &QuorbOXA::set_file_position, offset, origin).position);
}

void File::set_events(int events) const {
    call("Could not set events of file object %1", &QuorbOXA::set_file_events, events);
}

// Checks the length, since a reconnect may have lost a part of the file, and the caller may write it back.
static QByteArray read_whole(const File &file, qint64 max_length) {
    const QByteArray data = file.read(max_length);
    if (data.size() < max_length)
        file.check_length(data.size());
    return data;
}

QByteArray read_file(const Session &session, const QString &path, qint64 max_length) {
    return read_whole(File::open(session, path), max_length);
}

FileError::FileError(const char *step, const std::exception &reason)
    : std::runtime_error(reason.what()), step(step), code([&] {
          const auto *error = dynamic_cast<const BoardError *>(&reason);
          return error ? error->code : QuorbOXA::ERROR_CODE_SUCCESS;
      }()) {}

QString read_text_file(const Session &session, const QString &path, qint64 max_length) {
    const char *step = "opening";
    try {
        const File file = File::open(session, path);
        step = "reading";
        const QByteArray bytes = read_whole(file, max_length);
        step = "decoding";
        if (const auto text = decode_utf8(bytes))
            return *text;
        throw std::runtime_error("The file is not UTF-8 encoded");
    } catch (const std::exception &reason) {
        throw FileError(step, reason);
    }
}

void write_draft(const Session &session, const QString &path, const QByteArray &data) {
    const char *step = "opening";
    try {
        // Replaces a symlink that another user may have put there, instead of writing to its target.
        const File file =
            File::create(session, path, 0600, ROOT, QuorbOXA::FILE_FLAG_EXCLUSIVE | QuorbOXA::FILE_FLAG_REPLACE);
        step = "writing";
        file.write(data);
        file.check_length(data.size());
    } catch (const std::exception &reason) {
        throw FileError(step, reason);
    }
}

static void check(const std::optional<QString> &error) {
    if (error)
        throw std::runtime_error(error->toStdString());
}

static void check_source(const QFile &file) {
    if (file.error() != QFileDevice::NoError)
        throw std::runtime_error(file.errorString().toStdString());
}

void upload(const QString &source, const File &target, const Progress &progress) {
    QFile file(source);
    attempt("Could not open source file " + source + ": ", [&] {
        file.open(QIODevice::ReadOnly);
        check_source(file);
    });
    qint64 done = 0;
    const auto tell_all = [&](qint64 of_block) {
        if (progress)
            progress(done + of_block);
    };
    for (;;) {
        const QByteArray block = attempt("Could not read from source file " + source + ": ", [&] {
            const QByteArray block = file.read(BLOCK);
            check_source(file);
            return block;
        });
        if (block.isEmpty())
            break;
        attempt("Could not write to target file " + target.path() + ": ", [&] { target.write(block, tell_all); });
        done += block.size();
    }
    attempt("Could not write to target file " + target.path() + ": ", [&] { target.check_length(done); });
    tell_all(0);
}

void download(const File &source, const QString &target, const Progress &progress) {
    const FileInfo info = source.info();
    const bool is_executable = (info.permissions & 0111) != 0;
    FileReplacement file(target);
    attempt("Could not open target file " + target + ": ",
            [&] { check(file.open({}, QFileDevice::Permissions(is_executable ? 0x7755 : 0x6644))); });
    qint64 done = 0;
    const auto tell_all = [&](qint64 of_block) {
        if (progress)
            progress(done + of_block);
    };
    while (done < info.length) {
        const QByteArray block = attempt("Could not read from source file " + source.path() + ": ", [&] {
            const qint64 length = std::min(BLOCK, info.length - done);
            const QByteArray block = source.read(length, tell_all);
            if (block.size() < length)
                throw std::runtime_error("The file has become shorter");
            return block;
        });
        attempt("Could not write to target file " + target + ": ", [&] { check(file.write(block)); });
        done += block.size();
    }
    attempt("Could not write to target file " + target + ": ", [&] { check(file.commit()); });
    tell_all(0);
}

static std::vector<DirectoryEntry> read_entries(const Session &session, const Object &directory) {
    const QString message = QString("Could not get next entry of directory object %1").arg(directory.id());
    std::vector<DirectoryEntry> entries;
    try {
        for (;;) {
            const auto entry = session.call_once(message, &QuorbOXA::get_next_directory_entry, directory.id());
            entries.push_back({text_of(Object(session, entry.name_string_id)), entry.type});
        }
    } catch (const BoardError &error) {
        if (error.code != QuorbOXA::ERROR_CODE_NO_MORE_DATA)
            throw;
    }
    return entries;
}

std::vector<DirectoryEntry> list_directory(const Session &session, const QString &path) {
    const Object name = on_board(session, path);
    return session.retry([&] { // from the start, since the board has moved past an entry whose answer was lost
        return read_entries(session,
                            session.get("Could not open directory object", &QuorbOXA::open_directory, name.id()));
    });
}

void create_directory(const Session &session, const QString &path, int permissions, int owner, int flags) {
    session.call("Could not create directory", &QuorbOXA::create_directory, on_board(session, path).id(), flags,
                 permissions, owner, owner);
}

} // namespace oxa
