#include "flashing/windows/quorblet_update.h"

#include <map>

#include "bindings/error.h"
#include "flashing/firmware_names.h"
#include "plugin_system/plugin_base.h"

namespace {

std::function<void()> restart_of(const DeviceInfo *info) {
    const PluginBase *plugin = info ? info->plugin.data() : nullptr;
    if (plugin && plugin->main_board())
        return [board = *plugin->main_board()] { board.reset(); };
    if (plugin && plugin->module())
        return [board = *plugin->module()] { board.reset(); };
    return {};
}

} // namespace

FirmwareSource get_plugin_source(const ModuleAccess &module) {
    return {QString("quorblets/%1/quorblet_%1_firmware_%2.") + (takes_archive(module) ? "zbin" : "bin"),
            "%1 Quorblet plugin %2"};
}

std::vector<OutdatedModule> get_outdated_modules() {
    std::vector<OutdatedModule> modules;
    for (const auto &info : inventory().get_quorblet_infos()) {
        if (info->firmware_version_installed.get() >= info->firmware_version_latest.get())
            continue;
        const auto parent = info->reverse_connection.lock();
        if (const auto access = get_module_access(info.get(), parent.get(), info->position))
            modules.push_back({.name = info->get_combo_item(),
                               .newest = {.url_part = info->url_part,
                                          .display_name = get_quorblet_plugin_name(info->url_part),
                                          .version = info->firmware_version_latest},
                               .access = *access,
                               .parent_uid = info->connected_uid,
                               .restart_parent = restart_of(parent.get())});
    }
    return modules;
}

void update_quorblets(FlashTask &task, const std::vector<OutdatedModule> &modules) {
    task.begin_writing();
    task.reset("Auto-Updating Quorblets", 0);
    std::map<QString, std::function<void()>> parents;
    for (const OutdatedModule &module : modules) {
        const QByteArray plugin = module.newest.obtain(task, get_plugin_source(module.access), {"Quorblet", ""});
        try {
            write_quorblet_plugin(module.access, plugin, module.newest.display_name, task);
        } catch (const TaskFailure &failure) { // name the module: it may have no firmware now
            throw TaskFailure(failure.title, module.name + ": " + failure.text, failure.format);
        }
        if (module.restart_parent)
            parents[module.parent_uid] = module.restart_parent;
    }
    for (const auto &[uid, restart] : parents) {
        try {
            restart();
        } catch (const Error &) { // the user has to restart it to use the new firmware
        }
    }
}
