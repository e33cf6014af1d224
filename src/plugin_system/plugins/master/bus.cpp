#include "plugin_system/plugins/master/bus.h"

#include "bindings/ip_connection.h"
#include "core/numbers.h"
#include "plugin_system/plugin_base.h"

namespace master {

SlaveList read_slaves(const QuorbMaster &master, GetSlave get) {
    constexpr std::uint8_t MAX_SLAVES = 32;
    SlaveList slaves;
    for (std::uint8_t i = 0; i < MAX_SLAVES; ++i) {
        const std::uint8_t address = (master.*get)(i);
        if (address == 0)
            break;
        slaves.push_back(address);
    }
    return slaves;
}

void write_slaves(const QuorbMaster &master, SetSlave set, const SlaveList &slaves) {
    for (std::size_t i = 0; i < slaves.size(); ++i)
        (master.*set)(checked<std::uint8_t>(i), slaves[i]);
}

bool has_slaves(const QuorbMaster &master, GetSlave get, const SlaveList &slaves) {
    for (std::size_t i = 0; i < slaves.size(); ++i) {
        if ((master.*get)(checked<std::uint8_t>(i)) != slaves[i])
            return false;
    }
    return true;
}

void find_slaves(PluginBase &tab) {
    if (tab.device_info()->enumeration_type == IPConnection::ENUMERATION_TYPE_CONNECTED)
        tab.queue([&ipcon = tab.connection()] { ipcon.enumerate(); }, Ignore{}, OnFailure::ignore);
}

} // namespace master
