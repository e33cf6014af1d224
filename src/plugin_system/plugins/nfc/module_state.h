#pragma once

namespace nfc {

// What a module says of its work: the operation, and how far it is. Operation 0 is the module's own start.
struct ModuleState {
    enum Phase { BUSY = 0, READY = 128, FAILED = 192 };

    ModuleState(int state) : operation(state & 63), phase(state & 192) {}

    int operation;
    int phase;
};

} // namespace nfc
