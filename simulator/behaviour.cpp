#include "simulator/behaviour.h"

#include <map>

namespace {

auto &behaviours() {
    static std::multimap<std::string, void (*)(SimulatedDevice &), std::less<>> all;
    return all;
}

} // namespace

Behaviour::Behaviour(std::string_view kind, void (*equip)(SimulatedDevice &)) {
    behaviours().emplace(kind, equip);
}

void Behaviour::equip(SimulatedDevice &device) {
    for (std::string_view kind : {std::string_view(), device.device_class().url_part}) {
        auto [begin, end] = behaviours().equal_range(kind);
        for (auto behaviour = begin; behaviour != end; ++behaviour)
            behaviour->second(device);
    }
}
