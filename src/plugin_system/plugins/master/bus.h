#pragma once

#include "bindings/quorb_master.h"
#include "plugin_system/parts/bus_fields.h"

class PluginBase;

// What Chibi and RS485 have in common.
namespace master {

using namespace bus;

// The master keeps its list entry by entry.
using GetSlave = std::uint8_t (QuorbMaster::*)(Checked<std::uint8_t> index) const;
using SetSlave = void (QuorbMaster::*)(Checked<std::uint8_t> index, Checked<std::uint8_t> address) const;
SlaveList read_slaves(const QuorbMaster &master, GetSlave get); // without the 0 at the end
void write_slaves(const QuorbMaster &master, SetSlave set, const SlaveList &slaves);
bool has_slaves(const QuorbMaster &master, GetSlave get, const SlaveList &slaves);

// The daemon learns of the stacks behind a master that was just plugged in only when it asks again.
void find_slaves(PluginBase &tab);

} // namespace master
