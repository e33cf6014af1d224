#pragma once

#include <optional>

#include <QString>

// The files that lie next to the program: pictures, shaders, the certificate chain, addresses. Paths are
// relative, such as "plugin_system/plugins/tilt/tilt_open.bmp".

// Tells of a missing file on standard output, unless warn_on_missing_file is false.
std::optional<QString> get_resources_path(const QString &relative_path, bool warn_on_missing_file = true);

// Looks in another folder than the program's own, from now on.
void set_resources_directory(const QString &path);

// Also known before there is an application object, and where a crash handler needs it.
QString get_program_path();

// The user's home directory, where file dialogs start; with the separators of the platform.
QString get_home_path();

// How to reach the maker, from the resource file "addresses.ini"; empty for an unknown name.
QString get_address(const QString &name);
