#include "flashing/viewer_update.h"

#include <nlohmann/json.hpp>

#include "core/download.h"
#include "core/resources.h"

namespace {

const QString TITLE = "Updates / Flashing";

// Returns the version of the AUR package, or nothing if the query fails.
std::optional<QString> query_aur_version() {
    try {
        const QByteArray answer =
            download_small_file(QUrl(get_address("Packages") + "/rpc/?v=5&type=info&arg[]=quorbv"));
        const auto information = nlohmann::json::parse(answer.begin(), answer.end());
        for (const auto &package : information.at("results")) {
            if (package.at("Name") == "quorbv")
                return QString::fromStdString(package.at("Version")).section('-', 0, 0);
        }
    } catch (const std::exception &) {
    }
    return {};
}

ViewerPackage get_aur_package(FlashTask &task, const QString &expected) {
    task.reset("Connecting to " + QUrl(get_address("Packages")).host(), 0);
    const std::optional<QString> version = query_aur_version();
    if (!version && !task.ask(TITLE, "Could not query AUR package version. Download anyway?"))
        return {};
    if (version && *version != expected &&
        !task.ask(TITLE,
                  QString("AUR package version was %1, but expected was %2. Download anyway?").arg(*version, expected)))
        return {};
    return {get_address("Packages") + "/cgit/aur.git/snapshot/quorbv.tar.gz", version.value_or(expected)};
}

} // namespace

ViewerPackage get_quorbv_download_url(FlashTask &task, const std::optional<QString> &package_type,
                                      const Version &version) {
    const QString dots = get_version_string(version);
    const QString underscores = QString(dots).replace('.', '_');
    const QString tools = get_address("DownloadServer") + "/tools/quorbv/";
    if (package_type == "exe")
        return {tools + "windows/quorbv_windows_" + underscores + ".exe", dots};
    if (package_type == "dmg")
        return {tools + "macos/quorbv_macos_" + underscores + ".dmg", dots};
    if (package_type == "deb")
        return {tools + "linux/quorbv-" + dots + "_all.deb", dots};
    if (package_type == "aur")
        return get_aur_package(task, dots);
    return {get_address("Code") + "/Quenlo/quorbv/archive/v" + dots + ".zip", dots};
}
