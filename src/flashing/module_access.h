#pragma once

#include <variant>

#include <QByteArray>

#include "bindings/coprocessor_device.h"
#include "bindings/ip_connection.h"
#include "bindings/kvx_unknown.h"
#include "bindings/main_board_device.h"
#include "core/device_info.h"
#include "flashing/flash_progress.h"

// How firmware and UID of a module are reached: through its own processor, or through the port of the board that it is
// plugged into. All functions block.

struct ParentPort {
    MainBoardDevice parent;
    char port;
    IPConnection *connection;
};

using ModuleAccess = std::variant<CoprocessorDevice, KVXUnknown, ParentPort>;

// Nothing where no tab has a device for it. There may be no module that answers at the port, only one without firmware.
std::optional<ModuleAccess> get_module_access(const DeviceInfo *module, const DeviceInfo *parent, const QString &port);

// Modules with a processor of their own take archives (".zbin").
inline bool takes_archive(const ModuleAccess &module) {
    return !std::holds_alternative<ParentPort>(module);
}

// Throws a TaskFailure that tells the user what has failed. The name is for the progress.
void write_quorblet_plugin(const ModuleAccess &module, const QByteArray &plugin, const QString &name,
                           FlashProgress &progress);

uint32_t read_uid(const ModuleAccess &module);
void write_uid(const ModuleAccess &module, uint32_t uid);

QString error_to_name(const Error &error); // for the user: "Timeout"
