#pragma once

#include <vector>

#include <QByteArray>

#include "oxa/board/session.h"

namespace oxa {

using Progress = std::function<void(qint64 done)>; // bytes so far; called on the job's thread

struct FileInfo {
    int type; // QuorbOXA::FILE_TYPE_...
    int permissions;
    std::uint32_t owner, group;
    qint64 length;
    qint64 access_time, modification_time, status_change_time; // in seconds since 1970
};

// A file or pipe on the board, closed when its last copy is destroyed. Only one thread at a time may read it, and only
// one may write it.
class File : public Object {
public:
    explicit File(Object object, QString path = {}) : Object(std::move(object)), path_(std::move(path)) {}

    static File open(const Session &session, const QString &path); // for reading
    // For writing. An existing file keeps its owner and permissions, unless FILE_FLAG_REPLACE is set.
    static File create(const Session &session, const QString &path, int permissions, int owner = ROOT,
                       int more_flags = QuorbOXA::FILE_FLAG_TRUNCATE);
    static File pipe(const Session &session, qint64 size); // writers block while it is full

    const QString &path() const { return path_; } // as passed to open() or create()
    FileInfo info() const;
    // Returns fewer bytes at the end of a file, or when a pipe is empty.
    QByteArray read(qint64 length, const Progress &progress = {}) const;
    void write(const QByteArray &data, const Progress &progress = {}) const;
    // Throws unless the file has this length. Use it after transfers: the board confirms only one packet in fifty.
    void check_length(qint64 length) const;
    qint64 seek(qint64 offset, int origin = QuorbOXA::FILE_ORIGIN_BEGINNING) const; // returns the new position
    void set_events(int events) const; // QuorbOXA::FILE_EVENT_... that on_change() reports

private:
    QString path_;
};

QByteArray read_file(const Session &session, const QString &path, qint64 max_length = 1 << 20);

// Failure to read or write a whole file. step is "opening", "reading", "decoding" or "writing".
class FileError : public std::runtime_error {
public:
    FileError(const char *step, const std::exception &reason);

    const char *const step;
    const int code; // QuorbOXA::ERROR_CODE_... if the board refused it, else ERROR_CODE_SUCCESS
};
QString read_text_file(const Session &session, const QString &path, qint64 max_length = 1 << 20);
// Not atomic: for files that nothing reads before they are complete. Others need write_file() (file_changes.h).
void write_draft(const Session &session, const QString &path, const QByteArray &data);

// Copy files of any size between this computer and the board. Their exceptions name the file.
void upload(const QString &source, const File &target, const Progress &progress = {});
// Replaces the target atomically: if the download fails or is stopped, the old file is kept.
void download(const File &source, const QString &target, const Progress &progress = {});

struct DirectoryEntry {
    QString name;
    int type; // QuorbOXA::DIRECTORY_ENTRY_TYPE_...
};
std::vector<DirectoryEntry> list_directory(const Session &session, const QString &path);
void create_directory(const Session &session, const QString &path, int permissions, int owner = ROOT,
                      int flags = QuorbOXA::DIRECTORY_FLAG_RECURSIVE);

} // namespace oxa
