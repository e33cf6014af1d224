#pragma once

#include <compare>
#include <optional>

#include <QString>

// Version of a program, firmware or hardware. {0, 0, 0} means unknown.
struct Version {
    int major = 0;
    int minor = 0;
    int patch = 0;

    auto operator<=>(const Version &) const = default;
    bool is_known() const { return *this != Version{}; }
};

// Returns "2.4.20", or "1.14" for images of an OXA Quorb. An unknown version gives replace_unknown, if set.
QString get_version_string(const Version &version, const std::optional<QString> &replace_unknown = {},
                           bool is_oxa_quorb = false);

extern const char *const QUORBV_VERSION; // "2.4.20", from CMakeLists.txt

// Returns the version, with the marker of a non-release build from the resource file "internal" or else "snapshot":
// "2.4.20+snapshot~12ab34f".
QString get_quorbv_full_version();

// Returns how this copy was packaged, such as "deb", from the resource file "package_type". Empty for a local build.
std::optional<QString> get_package_type();

// Latest release of this program, unknown until the update search has found it. Thread-safe.
Version latest_quorbv_version();
void set_latest_quorbv_version(const Version &version);
