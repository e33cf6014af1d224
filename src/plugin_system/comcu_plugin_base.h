#pragma once

#include "bindings/coprocessor_device.h"
#include "plugin_system/plugin_base.h"

// Tab of a module with a co-processor. The module may be in its bootloader at any time, for example while it is being
// flashed. Then the tab is stopped and a notice takes its place.
class COMCUPluginBase : public PluginBase {
public:
    bool has_comcu() const override { return true; }
    std::optional<CoprocessorDevice> module() const override { return comcu_device_; }
    HealthReader health_reader() const override { return module_health_reader(comcu_device_); }

    QPointer<QWidget> widget_bootloader; // the notice, set by create_tab_window()

protected:
    COMCUPluginBase(const CoprocessorDevice &device, IPConnection &ipcon, std::shared_ptr<DeviceInfo> info,
                    const Naming &naming);

    void activate() override;
    void deactivate() override;

private:
    void cb_bootloader_mode(int mode);
    void set_started(bool started);
    void remove_and_reset();

    const CoprocessorDevice comcu_device_;
    CallbackEmulator *cbe_bootloader_mode_;
};

class COMCUBootloader : public QWidget {
public:
    explicit COMCUBootloader(const std::shared_ptr<DeviceInfo> &info);
};
