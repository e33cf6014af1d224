#pragma once

#include <variant>

#include <QByteArray>

#include "bindings/coprocessor_device.h"
#include "bindings/ip_connection.h"
#include "bindings/kvx_unknown.h"
#include "bindings/main_board_device.h"
#include "core/device_info.h"
#include "flashing/flash_progress.h"

// Access to the firmware and UID of a module: through its own processor, or through the board and port that it is
// plugged into. Functions that read or write them block.

struct ParentPort {
    MainBoardDevice parent;
    char port;
    IPConnection *connection;
};

using ModuleAccess = std::variant<CoprocessorDevice, KVXUnknown, ParentPort>;

// Returns nothing if no tab has a device for the module. module may be null, since a module without firmware doesn't
// answer.
std::optional<ModuleAccess> get_module_access(const DeviceInfo *module, const DeviceInfo *parent, const QString &port);

// Modules with a processor of their own take archives (".zbin").
inline bool takes_archive(const ModuleAccess &module) {
    return !std::holds_alternative<ParentPort>(module);
}

// Throws TaskFailure with a message for the user. name is shown with the progress.
void write_quorblet_plugin(const ModuleAccess &module, const QByteArray &plugin, const QString &name,
                           FlashProgress &progress);

uint32_t read_uid(const ModuleAccess &module);
void write_uid(const ModuleAccess &module, uint32_t uid);

QString error_to_name(const Error &error); // for the user: "Timeout"
