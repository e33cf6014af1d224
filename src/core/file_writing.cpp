#include "core/file_writing.h"

#include <csignal>

#ifdef Q_OS_UNIX
#include <unistd.h>
#endif

std::optional<QString> write_all(QFileDevice &file, QByteArray data) {
    // When the disk fills up, the last successful write may be partial.
    while (!data.isEmpty()) {
        const qint64 written = file.write(data);
        if (written <= 0)
            return file.errorString();
        data.remove(0, int(written));
    }
    return {};
}

std::optional<QString> FileReplacement::open(QIODevice::OpenMode mode,
                                             std::optional<QFileDevice::Permissions> permissions) {
    // Unbuffered, because QSaveFile::commit() ignores errors when it flushes the buffer.
    if (!file_.open(QIODevice::WriteOnly | QIODevice::Unbuffered | mode) ||
        (permissions && !file_.setPermissions(*permissions)))
        return file_.errorString();
    return {};
}

std::optional<QString> FileReplacement::commit() {
#ifdef Q_OS_UNIX
    if (fsync(file_.handle()) != 0) // a network file system may report only now that it is full
        return qt_error_string();
#endif
    if (!file_.commit())
        return file_.errorString();
    return {};
}

std::optional<QString> replace_file(const QString &path, const QByteArray &content, QIODevice::OpenMode mode,
                                    std::optional<QFileDevice::Permissions> permissions) {
    FileReplacement file(path);
    auto error = file.open(mode, permissions);
    if (!error)
        error = file.write(content);
    return error ? error : file.commit();
}

void survive_write_errors() {
#ifdef Q_OS_UNIX
    for (const int signal : {SIGPIPE, SIGXFSZ})
        std::signal(signal, SIG_IGN);
#endif
}
