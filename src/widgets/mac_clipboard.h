#pragma once

// Lets other programs paste our texts without a byte-order mark in front. Needed on macOS only; elsewhere this does
// nothing. Call it once the application object exists.
void install_clipboard_converter();
