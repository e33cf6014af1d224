#include "plugin_system/plugin_manager.h"

#include <algorithm>

#include "plugin_system/fallback_tabs.h"

namespace {

// A local static, since static objects in other files register before main(), in any order.
std::vector<PluginPackage> &registered_plugins() {
    static std::vector<PluginPackage> packages;
    return packages;
}

std::vector<PluginPackage> sorted_plugins() {
    std::vector<PluginPackage> packages = registered_plugins();
    std::sort(packages.begin(), packages.end(), [](const auto &a, const auto &b) { return a.name < b.name; });
    return packages;
}

} // namespace

void register_plugin(const PluginPackage &package) {
    registered_plugins().push_back(package);
}

PluginManager::PluginManager() : plugins(sorted_plugins()) {}

PluginBase *PluginManager::create_plugin_instance(int device_identifier, IPConnection &ipcon,
                                                  const std::shared_ptr<DeviceInfo> &info) const {
    const auto package = std::ranges::find_if(
        plugins, [&](const auto &package) { return package.has_device_identifier(device_identifier); });
    PluginBase *tab = nullptr;
    const bool is_made = guard([&] {
        if (package == plugins.end())
            tab = new UnknownTab(ipcon, info);
        else
            tab = package->create(ipcon, info);
    });
    return is_made ? tab : new ErrorTab(ipcon, info);
}
