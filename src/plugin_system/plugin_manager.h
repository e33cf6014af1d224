#pragma once

#include <functional>
#include <memory>
#include <vector>

#include <QString>

class DeviceInfo;
class IPConnection;
class PluginBase;

// The tab of a device kind: the name of its folder, and how to create it.
struct PluginPackage {
    QString name;
    bool (*has_device_identifier)(int identifier);
    PluginBase *(*create)(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info);
};

// Creates the tab for a device.
class PluginManager {
public:
    PluginManager();

    const std::vector<PluginPackage> plugins; // sorted by name

    // Creates the tab and stores it in info. Devices without a package get the "Unknown" tab, and an "Error" tab
    // replaces tabs that can't be created.
    PluginBase *create_plugin_instance(int device_identifier, IPConnection &ipcon,
                                       const std::shared_ptr<DeviceInfo> &info) const;
};

void register_plugin(const PluginPackage &package);

// Adds a tab. All it takes is one static object of this class in the source file of the package.
template <class Tab> struct RegisterTab {
    explicit RegisterTab(const char *package) {
        register_plugin({package, &Tab::has_device_identifier,
                         [](IPConnection &ipcon, std::shared_ptr<DeviceInfo> info) -> PluginBase * {
                             return new Tab(ipcon, std::move(info));
                         }});
    }
};
