#pragma once

#include "simulator/oxa/files.h"

namespace simulated_oxa {

// What the daemon does with the extensions on top of the board when it starts: writes the images that wait in /tmp into
// their memories, and describes what they hold in files of their own.
void write_extensions(Files &files);

} // namespace simulated_oxa
