#pragma once

#include <functional>

#include "flashing/module_access.h"
#include "flashing/windows/firmware_chooser.h"

FirmwareSource get_plugin_source(const ModuleAccess &module);

// A module that the server has newer firmware for.
struct OutdatedModule {
    QString name; // with its UID
    FirmwareChoice newest;
    ModuleAccess access;
    QString parent_uid;
    std::function<void()> restart_parent; // the module then uses its new firmware; empty without a parent
};

std::vector<OutdatedModule> get_outdated_modules();

// Flashes all modules, then restarts each of their parents once. Stops at the first failure, without restarting any: a
// classic module that was written only in part keeps running its old firmware until its parent restarts.
void update_quorblets(FlashTask &task, const std::vector<OutdatedModule> &modules);
