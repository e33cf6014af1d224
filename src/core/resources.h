#pragma once

#include <optional>

#include <QString>

// Resource files, stored next to the program: pictures, shaders, the certificate chain, addresses. Paths are relative,
// such as "plugin_system/plugins/tilt/tilt_open.bmp".

// Reports a missing file on standard output, unless warn_on_missing_file is false.
std::optional<QString> get_resources_path(const QString &relative_path, bool warn_on_missing_file = true);

// Replaces the default resource folder, which is that of the program.
void set_resources_directory(const QString &path);

// On Linux, works even before the application object exists, which ExceptionReporter relies on.
QString get_program_path();

// Returns the user's home directory, where file dialogs start, with native separators.
QString get_home_path();

// Returns one of the manufacturer's addresses from the resource file "addresses.ini"; empty for an unknown name.
QString get_address(const QString &name);
