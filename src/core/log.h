#pragma once

// Messages of qCritical() and qFatal() go to standard error in the program's own form, all lesser ones nowhere:
// 2026-01-31 14:05:09 <ERROR> <async_call.cpp:101> Error while doing async call
void install_log();
