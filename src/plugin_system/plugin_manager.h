#pragma once

#include <functional>
#include <memory>
#include <vector>

#include <QString>

class DeviceInfo;
class IPConnection;
class PluginBase;

// A device kind's package: the folder that its tab lives in, and how to make the tab.
struct PluginPackage {
    QString name;
    bool (*has_device_identifier)(int identifier);
    PluginBase *(*create)(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info);
};

// Finds the tab for a device.
class PluginManager {
public:
    PluginManager();

    const std::vector<PluginPackage> plugins; // by name

    // The tab also stands in its record. A device that no package claims gets the "Unknown" tab, and one whose tab
    // can't be built the "Error" tab.
    PluginBase *create_plugin_instance(int device_identifier, IPConnection &ipcon,
                                       const std::shared_ptr<DeviceInfo> &info) const;
};

void register_plugin(const PluginPackage &package);

// One static object of this in a package's source file is all it takes to add a tab.
template <class Tab> struct RegisterTab {
    explicit RegisterTab(const char *package) {
        register_plugin({package, &Tab::has_device_identifier,
                         [](IPConnection &ipcon, std::shared_ptr<DeviceInfo> info) -> PluginBase * {
                             return new Tab(ipcon, std::move(info));
                         }});
    }
};
