#include "core/version.h"

#include <mutex>

#include <QFile>

#include "core/resources.h"

const char *const QUORBV_VERSION = PROJECT_VERSION;

namespace {

std::optional<QString> read_marker_file(const QString &name) {
    const auto path = get_resources_path(name, false);
    if (!path)
        return {};
    QFile file(*path);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    return QString::fromUtf8(file.readAll()).trimmed();
}

std::mutex latest_mutex;
Version latest;
} // namespace

QString get_version_string(const Version &version, const std::optional<QString> &replace_unknown, bool is_oxa_quorb) {
    if (replace_unknown && !version.is_known())
        return *replace_unknown;
    const QString two_parts = QString("%1.%2").arg(version.major).arg(version.minor);
    return is_oxa_quorb ? two_parts : QString("%1.%2").arg(two_parts).arg(version.patch);
}

QString get_quorbv_full_version() {
    for (const QString mark : {"internal", "snapshot"})
        if (const auto text = read_marker_file(mark))
            return QString("%1+%2~%3").arg(QUORBV_VERSION, mark, *text);
    return QUORBV_VERSION;
}

std::optional<QString> get_package_type() {
    return read_marker_file("package_type");
}

Version latest_quorbv_version() {
    const std::lock_guard lock(latest_mutex);
    return latest;
}

void set_latest_quorbv_version(const Version &version) {
    const std::lock_guard lock(latest_mutex);
    latest = version;
}
