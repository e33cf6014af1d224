#pragma once

#include <optional>

#include <QSaveFile>

// Replaces a file atomically. If that fails, e.g. because the disk is full, the old file is kept. Returns the error
// message, if any.
[[nodiscard]] std::optional<QString> replace_file(const QString &path, const QByteArray &content,
                                                  QIODevice::OpenMode mode = {},
                                                  std::optional<QFileDevice::Permissions> permissions = {});

// Writes all data to an open, unbuffered file. Returns the error message, if any.
[[nodiscard]] std::optional<QString> write_all(QFileDevice &file, QByteArray data);

// Like replace_file(), for content written in pieces. The old file is kept until commit() succeeds.
class FileReplacement {
public:
    explicit FileReplacement(const QString &path) : file_(path) {}

    [[nodiscard]] std::optional<QString> open(QIODevice::OpenMode mode = {},
                                              std::optional<QFileDevice::Permissions> permissions = {});
    [[nodiscard]] std::optional<QString> write(const QByteArray &piece) { return write_all(file_, piece); }
    [[nodiscard]] std::optional<QString> commit();

private:
    QSaveFile file_;
};

// Ignores SIGXFSZ and SIGPIPE: writing beyond a size limit or to a closed console then returns an error instead of
// killing the process.
void survive_write_errors();
