#pragma once

namespace nfc {

// State that a module reports: an operation and its phase. Operation 0 is the module's own initialization.
struct ModuleState {
    enum Phase { BUSY = 0, READY = 128, FAILED = 192 };

    ModuleState(int state) : operation(state & 63), phase(state & 192) {}

    int operation;
    int phase;
};

} // namespace nfc
