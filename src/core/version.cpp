#include "core/version.h"

#include <mutex>

namespace {
std::mutex latest_mutex;
Version latest;
} // namespace

QString get_version_string(const Version &version, const std::optional<QString> &replace_unknown, bool is_oxa_quorb) {
    if (replace_unknown && !version.is_known())
        return *replace_unknown;
    const QString two_parts = QString("%1.%2").arg(version.major).arg(version.minor);
    return is_oxa_quorb ? two_parts : QString("%1.%2").arg(two_parts).arg(version.patch);
}

Version latest_quorbv_version() {
    const std::lock_guard lock(latest_mutex);
    return latest;
}

void set_latest_quorbv_version(const Version &version) {
    const std::lock_guard lock(latest_mutex);
    latest = version;
}
