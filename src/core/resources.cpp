#include "core/resources.h"

#include <cstdio>

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

#include "core/settings.h"

static QString &resources_directory() {
    static QString directory = QFileInfo(get_program_path()).path();
    return directory;
}

std::optional<QString> get_resources_path(const QString &relative_path, bool warn_on_missing_file) {
    const QString path = QDir(resources_directory()).filePath(relative_path);
    if (QFileInfo::exists(path))
        return path;
    if (warn_on_missing_file) {
        std::printf("Resource not found: %s\n", qUtf8Printable(relative_path));
        std::fflush(stdout);
    }
    return std::nullopt;
}

void set_resources_directory(const QString &path) {
    resources_directory() = path;
}

QString get_program_path() {
#ifdef Q_OS_LINUX
    static const QString path = QFile::symLinkTarget("/proc/self/exe"); // a later update would append " (deleted)"
    return path;
#else
    return QCoreApplication::applicationFilePath();
#endif
}

QString get_home_path() {
    return QDir::toNativeSeparators(QDir::homePath());
}

QString get_address(const QString &name) {
    const auto path = get_resources_path("addresses.ini");
    return path ? IniFile(*path).read("Addresses", name).value_or(QString()) : QString();
}
