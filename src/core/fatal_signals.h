#pragma once

#include <QStringList>

// Memory faults, failed assertions and exceptions that nobody catches end the process at once, because its data
// can't be trusted any more. From now on they leave another process behind, which gets the report on its standard
// input.
void report_fatal_signals(const QStringList &report_command);

// Begins the report of an error that ends the program.
inline constexpr const char *FATAL_NOTICE = "!!!The following error is fatal. Exiting now.\n\n";
