#pragma once

#include "bindings/kvx_unknown.h"
#include "plugin_system/plugin_base.h"

// Replaces a tab that could not be created.
class ErrorTab final : public PluginBase {
public:
    ErrorTab(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info);
};

// For devices that are newer than this program. They can still be flashed.
class UnknownTab final : public PluginBase {
public:
    UnknownTab(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info);

    bool has_comcu() const override { return true; }
    std::optional<CoprocessorDevice> module() const override { return module_; }
    const std::optional<KVXUnknown> &kvx() const { return kvx_; } // flashed differently from module()

private:
    UnknownTab(const std::optional<CoprocessorDevice> &module, const std::optional<KVXUnknown> &kvx,
               IPConnection &ipcon, std::shared_ptr<DeviceInfo> info);

    const std::optional<CoprocessorDevice> module_;
    const std::optional<KVXUnknown> kvx_;
};
