#include "core/file_writing.h"

#include <csignal>

#ifdef Q_OS_UNIX
#include <unistd.h>
#endif

#include <QSaveFile>

// A disk that fills up takes a part before it refuses.
static bool write_all(QSaveFile &file, QByteArray rest) {
    while (!rest.isEmpty()) {
        const qint64 written = file.write(rest);
        if (written <= 0)
            return false;
        rest.remove(0, int(written));
    }
    return true;
}

std::optional<QString> replace_file(const QString &path, const QByteArray &content, QIODevice::OpenMode mode,
                                    std::optional<QFileDevice::Permissions> permissions) {
    QSaveFile file(path);
    // Unbuffered, since commit() takes no notice of what it fails to write.
    if (!file.open(QIODevice::WriteOnly | QIODevice::Unbuffered | mode) ||
        (permissions && !file.setPermissions(*permissions)) || !write_all(file, content))
        return file.errorString();
#ifdef Q_OS_UNIX
    if (fsync(file.handle()) != 0) // a file server may find out only now that it has no room
        return qt_error_string();
#endif
    if (!file.commit())
        return file.errorString();
    return {};
}

void survive_write_errors() {
#ifdef Q_OS_UNIX
    for (const int signal : {SIGPIPE, SIGXFSZ})
        std::signal(signal, SIG_IGN);
#endif
}
