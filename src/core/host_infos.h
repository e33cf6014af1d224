#pragma once

#include <vector>

#include <QString>

#include "core/credential_store.h"
#include "core/settings.h"

inline constexpr int HOST_INFO_COUNT = 10;
inline constexpr int DEFAULT_PORT = 4223;

// A host that the user has connected to, with its connection settings.
struct HostInfo {
    QString host = "localhost";
    int port = DEFAULT_PORT;
    bool use_authentication = false;
    QString secret;
    bool remember_secret = false;

    bool operator==(const HostInfo &) const = default;
};

// Returns at least one and at most count hosts, the most recent first.
std::vector<HostInfo> get_host_infos(int count, const SettingsStore &store = settings(),
                                     CredentialStore &secrets = credentials());
void set_host_infos(const std::vector<HostInfo> &host_infos, SettingsStore &store = settings(),
                    CredentialStore &secrets = credentials());
