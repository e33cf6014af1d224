#include "core/host_infos.h"

#include <algorithm>
#include <ranges>

#include <QDebug>
#include <QStringList>

namespace {

std::optional<int> to_number(const QString &text) {
    bool valid = false;
    const int number = text.trimmed().toInt(&valid);
    return valid ? std::optional(number) : std::nullopt;
}

// host|port|use authentication|remember secret|secret. The secret may contain "|"; only older versions wrote one.
std::optional<HostInfo> parse_host_info(const QString &text, CredentialStore &secrets) {
    const QStringList fields = text.split('|');
    if (fields.size() < 5)
        return {};
    const auto port = to_number(fields[1]), use_authentication = to_number(fields[2]), remember = to_number(fields[3]);
    if (!port || !use_authentication || !remember)
        return {};

    HostInfo info{.host = fields[0],
                  .port = *port,
                  .use_authentication = *use_authentication != 0,
                  .remember_secret = *remember != 0};
    if (info.remember_secret)
        info.secret = secrets.read(info.host, info.port).value_or(text.section('|', 4));
    return info;
}

// Older versions kept the last host with its options, and only the names of the others.
std::vector<HostInfo> read_host_history(int count, const SettingsStore &store) {
    const auto flag = [&](const QString &key) {
        return store.read("Authentication", key).value_or("").compare("true", Qt::CaseInsensitive) == 0;
    };
    HostInfo info;
    info.host = store.read("Connection", "Host").value_or(info.host);
    info.port = to_number(store.read("Connection", "Port").value_or("")).value_or(DEFAULT_PORT);
    info.use_authentication = flag("UseAuthentication");
    info.secret = store.read("Authentication", "Secret").value_or("");
    info.remember_secret = flag("RememberSecret");

    std::vector<HostInfo> infos{info};
    if (!info.remember_secret)
        info.secret.clear();
    for (int i = 0; i < 10 && int(infos.size()) < count; ++i) {
        if (const auto host = store.read("Connection", QString("HostHistory%1").arg(i))) {
            info.host = *host;
            infos.push_back(info);
        }
    }
    return infos;
}

} // namespace

std::vector<HostInfo> get_host_infos(int count, const SettingsStore &store, CredentialStore &secrets) {
    const int stored = to_number(store.read("Connection", "HostInfoCount").value_or("")).value_or(count);
    std::vector<HostInfo> infos;
    for (int i = 0; i < (stored < 0 || stored > count ? count : stored); ++i) {
        const auto text = store.read("Connection", QString("HostInfo%1").arg(i));
        if (const auto info = text ? parse_host_info(*text, secrets) : std::nullopt)
            infos.push_back(*info);
    }
    return infos.empty() ? read_host_history(count, store) : infos;
}

void set_host_infos(const std::vector<HostInfo> &host_infos, SettingsStore &store, CredentialStore &secrets) {
    // Secrets go first: writing the entries clears those that older versions left in them. From the last to the first,
    // because the more recent one of two entries for the same host and port counts.
    for (const HostInfo &info : std::views::reverse(host_infos)) {
        if (!info.remember_secret)
            secrets.remove(info.host, info.port);
        else if (!secrets.write(info.host, info.port, info.secret))
            qCritical("Could not remember the secret for %s", qUtf8Printable(info.host));
    }

    const auto flag = [](bool value) { return value ? "1" : "0"; };
    for (size_t i = 0; i < host_infos.size(); ++i) {
        const HostInfo &info = host_infos[i];
        store.write(
            "Connection", QString("HostInfo%1").arg(i),
            QString("%1|%2|%3|%4|")
                .arg(info.host, QString::number(info.port), flag(info.use_authentication), flag(info.remember_secret)));
    }
    store.write("Connection", "HostInfoCount", QString::number(host_infos.size()));

    if (host_infos.empty())
        return;
    // For older versions of this program.
    const HostInfo &first = host_infos.front();
    store.write("Connection", "Host", first.host);
    store.write("Connection", "Port", QString::number(first.port));
    store.write("Authentication", "UseAuthentication", first.use_authentication ? "True" : "False");
    store.write("Authentication", "Secret", "");
    store.write("Authentication", "RememberSecret", first.remember_secret ? "True" : "False");
    for (size_t i = 1; i < host_infos.size(); ++i)
        store.write("Connection", QString("HostHistory%1").arg(i - 1), host_infos[i].host);
}
