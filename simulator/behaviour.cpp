#include "simulator/behaviour.h"

#include <algorithm>
#include <map>
#include <stdexcept>

namespace {

auto &behaviours() {
    static std::multimap<std::string, void (*)(SimulatedDevice &), std::less<>> all;
    return all;
}

// Throws if a behaviour has a misspelled kind. It would never be applied, and the device would always answer 0.
bool check_kinds() {
    for (const auto &[kind, equip] : behaviours()) {
        if (!kind.empty() &&
            std::ranges::find(device_classes(), kind, &DeviceClass::url_part) == device_classes().end())
            throw std::logic_error("simulator/devices/ has a behaviour for \"" + kind +
                                   "\", but no device kind has this url_part");
    }
    return true;
}

} // namespace

Behaviour::Behaviour(std::string_view kind, void (*equip)(SimulatedDevice &)) {
    behaviours().emplace(kind, equip);
}

void Behaviour::equip(SimulatedDevice &device) {
    [[maybe_unused]] static const bool checked = check_kinds();
    for (std::string_view kind : {std::string_view(), device.device_class().url_part}) {
        auto [begin, end] = behaviours().equal_range(kind);
        for (auto behaviour = begin; behaviour != end; ++behaviour)
            behaviour->second(device);
    }
}
