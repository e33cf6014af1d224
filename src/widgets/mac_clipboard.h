#pragma once

// Installs a clipboard converter for macOS, without which other programs paste the viewer's texts with a leading byte
// order mark. A no-op on other systems. Requires the application object.
void install_clipboard_converter();
