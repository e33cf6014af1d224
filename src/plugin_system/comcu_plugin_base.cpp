#include "plugin_system/comcu_plugin_base.h"

#include <QApplication>
#include <QPushButton>
#include <QVBoxLayout>

#include "plugin_system/main_window_services.h"
#include "plugin_system/messages.h"

COMCUPluginBase::COMCUPluginBase(const CoprocessorDevice &device, IPConnection &ipcon, std::shared_ptr<DeviceInfo> info,
                                 const Naming &naming)
    : PluginBase(device, ipcon, std::move(info), naming), comcu_device_(device) {
    add_choice(
        0, "Status LED:",
        {{"Off", CoprocessorDevice::STATUS_LED_CONFIG_OFF},
         {"On", CoprocessorDevice::STATUS_LED_CONFIG_ON},
         {"Show Heartbeat", CoprocessorDevice::STATUS_LED_CONFIG_SHOW_HEARTBEAT},
         {"Show Status", CoprocessorDevice::STATUS_LED_CONFIG_SHOW_STATUS}},
        [device] { return device.get_status_led_config(); },
        [device](int config) { device.set_status_led_config(config); });

    auto *reset = new QAction("Reset", this);
    connect(reset, &QAction::triggered, this, [this] { remove_and_reset(); });
    add_action({0, {}, {reset}});

    cbe_bootloader_mode_ = new CallbackEmulator(
        this, [device] { return device.get_bootloader_mode(); }, [this](int mode) { cb_bootloader_mode(mode); },
        [this](const Failure &failure) { handle_failure(failure); });
}

void COMCUPluginBase::activate() {
    cbe_bootloader_mode_->set_period(1000);
}

void COMCUPluginBase::deactivate() {
    cbe_bootloader_mode_->set_period(0);
    set_started(false);
}

void COMCUPluginBase::cb_bootloader_mode(int mode) {
    // In the other modes the module is about to reboot: wait for the next answer.
    const bool in_firmware = mode == CoprocessorDevice::BOOTLOADER_MODE_FIRMWARE;
    if (!in_firmware && mode != CoprocessorDevice::BOOTLOADER_MODE_BOOTLOADER)
        return;
    set_started(in_firmware);
    setVisible(in_firmware);
    if (widget_bootloader)
        widget_bootloader->setVisible(!in_firmware);
}

void COMCUPluginBase::set_started(bool started) {
    if (started != is_started())
        started ? run_start() : run_stop();
}

void COMCUPluginBase::remove_and_reset() {
    const CoprocessorDevice device = comcu_device_;
    const QString uid = device_info()->uid;
    // This removes the tab, so the code below must not depend on it.
    if (MainWindowServices *window = get_main_window())
        window->remove_device_tab(uid);
    async_call(
        qApp, [device] { device.reset(); }, Ignore{},
        [] { show_error("Reset", "Could not trigger device reset via software. Please try hardware reset."); },
        {.queue = uid});
}

COMCUBootloader::COMCUBootloader(const std::shared_ptr<DeviceInfo> &info) {
    auto *button = new QPushButton("Flash Quorblet");
    connect(button, &QPushButton::clicked, this, [info] { open_update(*info); });
    auto *layout = new QVBoxLayout(this);
    layout->addStretch();
    layout->addWidget(new QLabel("This Quorblet is in bootloader mode."), 0, Qt::AlignHCenter);
    layout->addWidget(button, 0, Qt::AlignHCenter);
    layout->addStretch();
}
