#include "core/host_infos.h"

#include <algorithm>

#include <QDebug>
#include <QStringList>

namespace {

std::optional<int> to_number(const QString &text) {
    bool valid = false;
    const int number = text.trimmed().toInt(&valid);
    return valid ? std::optional(number) : std::nullopt;
}

// host|port|use authentication|remember secret|secret. Only older versions stored the secret here. It may contain "|".
std::optional<HostInfo> parse_host_info(const QString &text) {
    const QStringList fields = text.split('|');
    if (fields.size() < 5)
        return {};
    const auto port = to_number(fields[1]), use_authentication = to_number(fields[2]), remember = to_number(fields[3]);
    if (!port || !use_authentication || !remember)
        return {};
    return HostInfo{.host = fields[0],
                    .port = *port,
                    .use_authentication = *use_authentication != 0,
                    .secret = *remember ? text.section('|', 4) : QString(),
                    .remember_secret = *remember != 0};
}

QString format_host_info(const HostInfo &info) {
    const auto flag = [](bool value) { return value ? "1" : "0"; };
    return QStringList{info.host, QString::number(info.port), flag(info.use_authentication), flag(info.remember_secret),
                       info.secret}
        .join('|');
}

std::vector<HostInfo> read_host_infos(int count, const SettingsStore &store) {
    const int stored = to_number(store.read("Connection", "HostInfoCount").value_or("")).value_or(count);
    std::vector<HostInfo> infos;
    for (int i = 0; i < (stored < 0 || stored > count ? count : stored); ++i) {
        const auto text = store.read("Connection", QString("HostInfo%1").arg(i));
        if (const auto info = text ? parse_host_info(*text) : std::nullopt)
            infos.push_back(*info);
    }
    return infos;
}

// Older versions stored the options of the last host only, and just the names of the others.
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

// Returns the first entry for this host and port, which is the most recent one.
auto find_host(const std::vector<HostInfo> &infos, const HostInfo &wanted) {
    return std::ranges::find_if(
        infos, [&](const HostInfo &info) { return info.host == wanted.host && info.port == wanted.port; });
}

// Returns infos as written to the settings: without secrets, except those that an older version stored there.
std::vector<HostInfo> without_secrets(std::vector<HostInfo> infos, const std::vector<HostInfo> &old_infos) {
    for (HostInfo &info : infos) {
        const bool was_there = std::ranges::any_of(old_infos, [&](const HostInfo &old) {
            return old.host == info.host && old.port == info.port && old.secret == info.secret;
        });
        if (!was_there || !info.remember_secret || &*find_host(infos, info) != &info)
            info.secret.clear();
    }
    return infos;
}

// Updates the keyring. Each access may block, so only secrets that are or were remembered are touched. Returns the
// entries for the settings, without the secrets that are now in the keyring.
std::vector<HostInfo> keep_secrets(const std::vector<HostInfo> &host_infos, const std::vector<HostInfo> &old_infos,
                                   std::vector<HostInfo> stored_infos, CredentialStore &secrets) {
    for (auto info = host_infos.begin(); info != host_infos.end(); ++info) {
        if (!info->remember_secret || find_host(host_infos, *info) != info)
            continue;
        QString &stored_secret = stored_infos[size_t(info - host_infos.begin())].secret;
        if (secrets.write(info->host, info->port, info->secret))
            stored_secret.clear();
        else if (stored_secret != info->secret)
            qCritical("Could not remember the secret for %s", qUtf8Printable(info->host));
    }
    for (const HostInfo &old : old_infos) {
        const auto info = find_host(host_infos, old);
        if (old.remember_secret && (info == host_infos.end() || !info->remember_secret))
            secrets.remove(old.host, old.port);
    }
    return stored_infos;
}

void write_host_infos(const std::vector<HostInfo> &host_infos, SettingsStore &store) {
    std::vector<SettingsStore::Entry> entries;
    for (size_t i = 0; i < host_infos.size(); ++i)
        entries.push_back({"Connection", QString("HostInfo%1").arg(i), format_host_info(host_infos[i])});
    entries.push_back({"Connection", "HostInfoCount", QString::number(host_infos.size())});

    if (!host_infos.empty()) { // for older versions of this program
        const HostInfo &first = host_infos.front();
        entries.push_back({"Connection", "Host", first.host});
        entries.push_back({"Connection", "Port", QString::number(first.port)});
        entries.push_back({"Authentication", "UseAuthentication", first.use_authentication ? "True" : "False"});
        entries.push_back({"Authentication", "Secret", ""});
        entries.push_back({"Authentication", "RememberSecret", first.remember_secret ? "True" : "False"});
    }
    for (size_t i = 1; i < host_infos.size(); ++i)
        entries.push_back({"Connection", QString("HostHistory%1").arg(i - 1), host_infos[i].host});
    store.write(entries);
}

} // namespace

std::vector<HostInfo> get_host_infos(int count, const SettingsStore &store, CredentialStore &secrets) {
    std::vector<HostInfo> infos = read_host_infos(count, store);
    for (HostInfo &info : infos) {
        if (info.remember_secret)
            info.secret = secrets.read(info.host, info.port).value_or(info.secret);
    }
    return infos.empty() ? read_host_history(count, store) : infos;
}

void set_host_infos(const std::vector<HostInfo> &host_infos, SettingsStore &store, CredentialStore &secrets) {
    std::vector<HostInfo> old_infos = read_host_infos(HOST_INFO_COUNT, store);
    if (old_infos.empty())
        old_infos = read_host_history(HOST_INFO_COUNT, store);

    // Write the hosts first: the program may be killed while it waits for the keyring.
    const std::vector<HostInfo> stored_infos = without_secrets(host_infos, old_infos);
    write_host_infos(stored_infos, store);
    const std::vector<HostInfo> remaining = keep_secrets(host_infos, old_infos, stored_infos, secrets);
    if (remaining != stored_infos)
        write_host_infos(remaining, store);
}
