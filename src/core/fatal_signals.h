#pragma once

#include <QStringList>

// Reports memory faults, failed assertions and uncaught exceptions. They still end the process at once, because its
// data can't be trusted any more, but a forked process runs report_command and writes the report to its standard input.
void report_fatal_signals(const QStringList &report_command);

// First line of the report about a fatal error.
inline constexpr const char *FATAL_NOTICE = "!!!The following error is fatal. Exiting now.\n\n";
