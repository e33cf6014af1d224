#pragma once

// Ends all that the program does beside its window, and waits for it: queued calls, polling and jobs. Disconnect
// before, so that nobody waits for a device.
void end_background_work();
