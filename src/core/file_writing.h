#pragma once

#include <optional>

#include <QSaveFile>

// Gives a file new content, all of it or none: when the disk is full, the old file stays. Returns what went wrong.
[[nodiscard]] std::optional<QString> replace_file(const QString &path, const QByteArray &content,
                                                  QIODevice::OpenMode mode = {},
                                                  std::optional<QFileDevice::Permissions> permissions = {});

// The same for content that comes in pieces. Until commit() succeeds, the old file stays.
class FileReplacement {
public:
    explicit FileReplacement(const QString &path) : file_(path) {}

    [[nodiscard]] std::optional<QString> open(QIODevice::OpenMode mode = {},
                                              std::optional<QFileDevice::Permissions> permissions = {});
    [[nodiscard]] std::optional<QString> write(QByteArray piece);
    [[nodiscard]] std::optional<QString> commit();

private:
    QSaveFile file_;
};

// From now on, a file at its size limit and a closed console are errors to go on with. At first they end the program.
void survive_write_errors();
