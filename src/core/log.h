#pragma once

// Installs a handler that prints qCritical() and qFatal() messages to standard error, and why Qt can't use the display.
// It drops all others. Format:
// 2026-01-31 14:05:09 <ERROR> <async_call.cpp:101> Error while doing async call
void install_log();
