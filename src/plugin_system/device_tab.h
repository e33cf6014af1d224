#pragma once

#include <type_traits>

#include "bindings/main_board_device.h"
#include "plugin_system/comcu_plugin_base.h"
#include "plugin_system/plugin_manager.h"

template <class Dev>
using PluginFor = std::conditional_t<std::derived_from<Dev, CoprocessorDevice>, COMCUPluginBase, PluginBase>;

// Base class for the tabs of device kinds. The device class Dev determines the type, name and identifier of the tab.
template <class Dev> class DeviceTab : public PluginFor<Dev> {
public:
    static bool has_device_identifier(int identifier) { return identifier == Dev::DEVICE_IDENTIFIER; }

    std::optional<MainBoardDevice> main_board() const override {
        if constexpr (std::derived_from<Dev, MainBoardDevice>)
            return device;
        else
            return {};
    }

    HealthReader health_reader() const override {
        if constexpr (std::derived_from<Dev, MainBoardDevice>)
            return board_health_reader(device, this->device_info()->quorblet_ports);
        else
            return PluginFor<Dev>::health_reader();
    }

    const Dev device; // a second object for this UID would replace it

protected:
    DeviceTab(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info,
              const PluginBase::Naming &naming = {Dev::DEVICE_DISPLAY_NAME, Dev::DEVICE_URL_PART})
        : DeviceTab(Dev(info->uid.get().toStdString(), ipcon), ipcon, info, naming) {}

private:
    DeviceTab(const Dev &device, IPConnection &ipcon, const std::shared_ptr<DeviceInfo> &info,
              const PluginBase::Naming &naming)
        : PluginFor<Dev>(device, ipcon, info, naming), device(device) {}
};
