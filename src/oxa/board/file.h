#pragma once

#include <vector>

#include <QByteArray>

#include "oxa/board/session.h"

namespace oxa {

using Progress = std::function<void(qint64 done)>; // in bytes, on the job's thread

struct FileInfo {
    int type; // QuorbOXA::FILE_TYPE_...
    int permissions;
    std::uint32_t owner, group;
    qint64 length;
    qint64 access_time, modification_time, status_change_time; // in seconds since 1970
};

// An open file of the board, or a pipe there. It is closed with its last copy. One thread at a time may read it, and
// one write.
class File : public Object {
public:
    explicit File(Object object, QString path = {}) : Object(std::move(object)), path_(std::move(path)) {}

    static File open(const Session &session, const QString &path); // to read
    // To write. A file that exists keeps its owner and its permissions.
    static File create(const Session &session, const QString &path, int permissions, int owner = ROOT,
                       int more_flags = QuorbOXA::FILE_FLAG_TRUNCATE);
    static File pipe(const Session &session, qint64 size); // whoever fills it waits until it is read

    const QString &path() const { return path_; } // under which it was opened here
    FileInfo info() const;
    // Less at the end of a file, or when a pipe is empty.
    QByteArray read(qint64 length, const Progress &progress = {}) const;
    void write(const QByteArray &data, const Progress &progress = {}) const;
    // Throws if a file isn't as long as what was written to it or read from it: the board confirms only one packet in
    // fifty.
    void check_length(qint64 length) const;
    qint64 seek(qint64 offset, int origin = QuorbOXA::FILE_ORIGIN_BEGINNING) const; // returns the new position
    void set_events(int events) const; // QuorbOXA::FILE_EVENT_..., of which on_change() tells from now on

private:
    QString path_;
};

QByteArray read_file(const Session &session, const QString &path, qint64 max_length = 1 << 20);

// Which step with a whole file went wrong: "opening", "reading", "decoding" or "writing".
class FileError : public std::runtime_error {
public:
    FileError(const char *step, const std::exception &reason);

    const char *const step;
    const int code; // QuorbOXA::ERROR_CODE_... if the board refused it, else ERROR_CODE_SUCCESS
};
QString read_text_file(const Session &session, const QString &path, qint64 max_length = 1 << 20);
// For one that nobody uses before it is complete. What others read is written by write_file() (file_changes.h).
void write_draft(const Session &session, const QString &path, const QByteArray &data);

// Between files here and there, of any size. What they throw names the file.
void upload(const QString &source, const File &target, const Progress &progress = {});
// If it fails or is stopped, the file that was there before is still there.
void download(const File &source, const QString &target, const Progress &progress = {});

struct DirectoryEntry {
    QString name;
    int type; // QuorbOXA::DIRECTORY_ENTRY_TYPE_...
};
std::vector<DirectoryEntry> list_directory(const Session &session, const QString &path);
void create_directory(const Session &session, const QString &path, int permissions, int owner = ROOT,
                      int flags = QuorbOXA::DIRECTORY_FLAG_RECURSIVE);

} // namespace oxa
