#pragma once

#include <compare>
#include <optional>

#include <QString>

// Release of a program, of a firmware or of a piece of hardware. {0, 0, 0} means unknown.
struct Version {
    int major = 0;
    int minor = 0;
    int patch = 0;

    auto operator<=>(const Version &) const = default;
    bool is_known() const { return *this != Version{}; }
};

// "2.4.20"; board images have two parts only ("1.14"). Gives replace_unknown, if there is one, for an unknown version.
QString get_version_string(const Version &version, const std::optional<QString> &replace_unknown = {},
                           bool is_oxa_quorb = false);

inline constexpr const char *QUORBV_VERSION = "2.4.20";

// With the mark of a build that isn't a release, from the resource file "internal" or else "snapshot":
// "2.4.20+snapshot~12ab34f".
QString get_quorbv_full_version();

// How this copy was installed ("deb"), from the resource file "package_type". None for a build of one's own.
std::optional<QString> get_package_type();

// The newest release of this program, unknown until the update search has found out. For any thread.
Version latest_quorbv_version();
void set_latest_quorbv_version(const Version &version);
