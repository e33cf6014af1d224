#include "plugin_system/plugins/hat/port_buttons.h"

#include "core/device_info.h"
#include "plugin_system/main_window_services.h"
#include "plugin_system/plugin_base.h"
#include "widgets/controls.h"
#include "widgets/fixed_size_label.h"

namespace hat {

namespace {

class PortButton final : public Growing<QPushButton> {
public:
    explicit PortButton(const QString &port) : port_(port) {
        setObjectName("button_port_" + port);
        connect(this, &QPushButton::clicked, this, [this] {
            if (MainWindowServices *window = get_main_window())
                window->show_plugin(uid_);
        });
    }

    void show_module_of(const DeviceInfo &board) {
        const auto modules = board.connections_get(port_);
        uid_ = modules.empty() ? QString() : modules.front()->uid.get();
        setText(modules.empty() ? "Not Connected" : QString("%1 (%2)").arg(modules.front()->name, uid_));
        setEnabled(!modules.empty());
    }

private:
    const QString port_;
    QString uid_;
};

} // namespace

PortButtons::PortButtons(PluginBase &tab) : QGroupBox("Connected Quorblets") {
    std::vector<PortButton *> buttons;
    for (const QString port : tab.device_info()->quorblet_ports)
        buttons.push_back(add_row(this, "Port " + port.toUpper() + ':', new PortButton(port)));

    const auto refresh = [&tab, buttons] {
        for (PortButton *button : buttons)
            button->show_module_of(*tab.device_info());
    };
    refresh();
    // Uses a timer, since the board's record doesn't report when modules are connected, removed or named.
    auto *timer = new QTimer(this);
    timer->setInterval(250);
    connect(timer, &QTimer::timeout, this, refresh);
    connect(&tab, &PluginBase::started, timer, [timer, refresh] {
        refresh();
        timer->start();
    });
    connect(&tab, &PluginBase::stopped, timer, &QTimer::stop);
}

} // namespace hat
