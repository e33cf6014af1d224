#pragma once

#include "bindings/quorb_master.h"
#include "plugin_system/parts/tab_dialog.h"

// Windows that show the status of the WIFI extensions.
namespace master {

TabDialog *make_wifi_status(PluginBase &tab, const QuorbMaster &master);
// Shows the status as a client and access point, or as a node of a mesh.
TabDialog *make_wifi2_status(PluginBase &tab, const QuorbMaster &master, bool is_mesh);

} // namespace master
