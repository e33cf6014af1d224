#pragma once

// Runs queued calls, stops polling and jobs, and joins their threads. Disconnect first, or it waits for devices.
void end_background_work();
