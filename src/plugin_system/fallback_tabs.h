#pragma once

#include "plugin_system/plugin_base.h"

// Stands in for a tab that could not be built.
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

private:
    UnknownTab(const std::optional<CoprocessorDevice> &module, IPConnection &ipcon, std::shared_ptr<DeviceInfo> info);

    const std::optional<CoprocessorDevice> module_;
};
