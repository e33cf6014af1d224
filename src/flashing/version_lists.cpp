#include "flashing/version_lists.h"

#include <algorithm>
#include <functional>

#include <QDate>
#include <QRegularExpression>
#include <QStringList>

#include "core/download.h"
#include "core/resources.h"
#include "core/utf8.h"
#include "flashing/firmware_names.h"

namespace {

constexpr int TRIES = 3;

struct VersionsLine {
    QString category;
    QString url_part;
    Version version;
};

VersionsLine parse_versions_line(const QString &line) {
    const QStringList fields = line.split(':');
    if (fields.size() != 3)
        throw ERROR_PARSE_SPLIT;
    const QStringList parts = fields[2].split('.');
    if (parts.size() != 3)
        throw ERROR_PARSE_VERSION_SPLIT;
    int numbers[3];
    for (int i = 0; i < 3; ++i) {
        bool ok = false;
        numbers[i] = parts[i].trimmed().toInt(&ok);
        if (!ok || numbers[i] < 0)
            throw ERROR_PARSE_VERSION_INTS;
    }
    return {fields[0], fields[1], {numbers[0], numbers[1], numbers[2]}};
}

struct Category {
    const char *name;
    LatestFirmwares::Table LatestFirmwares::*table;
    QString (*display_name)(const QString &url_part);
};

const Category CATEGORIES[] = {
    {"tools", &LatestFirmwares::tool_infos, [](const QString &) { return QString(); }},
    {"quorbs", &LatestFirmwares::firmware_infos, get_quorb_firmware_name},
    {"quorblets", &LatestFirmwares::plugin_infos, get_quorblet_plugin_name},
    {"extensions", &LatestFirmwares::extension_firmware_infos, get_extension_firmware_name},
    {"oxa_images", &LatestFirmwares::oxa_image_infos,
     [](const QString &url_part) { return QString("OXA Quorb Image (%1)").arg(url_part); }},
    {"bindings", &LatestFirmwares::bindings_infos, get_bindings_name},
};

void for_each_line(const QString &list, const std::function<void(const Category &, const VersionsLine &)> &take) {
    for (const QString &text : list.split('\n')) {
        if (text.trimmed().isEmpty())
            continue;
        const VersionsLine line = parse_versions_line(text.trimmed());
        const auto category =
            std::ranges::find_if(CATEGORIES, [&](const Category &known) { return known.name == line.category; });
        if (category != std::end(CATEGORIES))
            take(*category, line);
    }
}

} // namespace

QString download_version_list(const QString &name) {
    const auto text = decode_utf8(download_small_file(QUrl(get_address("DownloadServer") + '/' + name)));
    if (!text)
        throw std::runtime_error("The list of versions is not UTF-8 encoded");
    return *text;
}

std::optional<Version> parse_version(const QString &text) {
    static const QRegularExpression PATTERN(R"(^(\d{1,9})\.(\d{1,9})(?:\.(\d{1,9}))?$)");
    const QRegularExpressionMatch match = PATTERN.match(text);
    if (!match.hasMatch())
        return {};
    return Version{match.captured(1).toInt(), match.captured(2).toInt(), match.captured(3).toInt()};
}

VersionListResult parse_version_lists(const QString &latest_versions, const QString &all_versions) {
    try {
        LatestFirmwares result;
        for_each_line(latest_versions, [&](const Category &category, const VersionsLine &line) {
            const QString name = category.display_name(line.url_part);
            if (category.table != &LatestFirmwares::bindings_infos || !name.isEmpty())
                (result.*category.table)[line.url_part] = {name, line.version, {}};
        });
        for_each_line(all_versions, [&](const Category &category, const VersionsLine &line) {
            LatestFirmwares::Table &table = result.*category.table;
            if (const auto published = table.find(line.url_part); published != table.end())
                published->second.firmware_versions.push_back(line.version);
        });
        return result;
    } catch (VersionListError error) {
        return error;
    }
}

QString question_for_user(int error) {
    if (error == ERROR_DOWNLOAD)
        return "Is your computer connected to the Internet?";
    if (error == ERROR_CERTIFICATE_DATE)
        return QString("Its certificate is not valid on %1. Is the date of your computer right?")
            .arg(QDate::currentDate().toString(Qt::ISODate));
    return {};
}

VersionListResult fetch_latest_fw_versions() {
    VersionListError error = ERROR_DOWNLOAD;
    for (int i = 0; i < TRIES; ++i) {
        try {
            const QString latest_versions = download_version_list("latest_versions.txt");
            return parse_version_lists(latest_versions, download_version_list("all_versions.txt"));
        } catch (const HttpError &) {
            error = ERROR_SERVER_ERROR;
        } catch (const CertificateDateError &) {
            error = ERROR_CERTIFICATE_DATE;
        } catch (const ConnectionError &) {
            error = ERROR_DOWNLOAD;
        } catch (const std::exception &) {
            error = ERROR_UNKNOWN_WHILE_DOWNLOADING;
        }
    }
    return error;
}
