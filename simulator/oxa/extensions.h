#pragma once

#include "simulator/oxa/files.h"

namespace simulated_oxa {

// Handles the extensions on top of the board like the daemon does when it starts: writes new images from /tmp into
// their memories, and describes their content in configuration files.
void write_extensions(Files &files);

} // namespace simulated_oxa
