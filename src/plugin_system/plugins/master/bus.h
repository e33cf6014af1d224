#pragma once

#include "bindings/quorb_master.h"
#include "plugin_system/parts/bus_fields.h"

class PluginBase;

// Shared by Chibi and RS485.
namespace master {

using namespace bus;

// The master's list of slaves is read and written one entry at a time.
using GetSlave = std::uint8_t (QuorbMaster::*)(Checked<std::uint8_t> index) const;
using SetSlave = void (QuorbMaster::*)(Checked<std::uint8_t> index, Checked<std::uint8_t> address) const;
SlaveList read_slaves(const QuorbMaster &master, GetSlave get); // without the final 0
void write_slaves(const QuorbMaster &master, SetSlave set, const SlaveList &slaves);
bool has_slaves(const QuorbMaster &master, GetSlave get, const SlaveList &slaves);

// Enumerates again if the master was just plugged in. Otherwise, the daemon wouldn't find the stacks behind it.
void find_slaves(PluginBase &tab);

} // namespace master
