#include "simulator/daemon_behaviour.h"

namespace {

auto &behaviours() {
    static std::map<std::string, void (*)(SimulatedDevice &, Simulator &), std::less<>> all;
    return all;
}

} // namespace

DaemonBehaviour::DaemonBehaviour(std::string_view kind, void (*equip)(SimulatedDevice &, Simulator &)) {
    behaviours().emplace(kind, equip);
}

void DaemonBehaviour::equip(SimulatedDevice &device, Simulator &simulator) {
    if (auto found = behaviours().find(device.device_class().url_part); found != behaviours().end())
        found->second(device, simulator);
}
