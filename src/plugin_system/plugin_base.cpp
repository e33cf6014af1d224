#include "plugin_system/plugin_base.h"

#include "bindings/ip_connection.h"
#include "bindings/quorb_oxa.h"
#include "core/exception_reporter.h"
#include "core/inventory.h"
#include "plugin_system/main_window_services.h"
#include "plugin_system/parts/info_bar_setting.h"
#include "plugin_system/tab_window.h"
#include "widgets/readable_color.h"

PluginBase::PluginBase(const std::optional<Device> &device, IPConnection &ipcon, std::shared_ptr<DeviceInfo> info,
                       const Naming &naming)
    : api_device_(device), ipcon_(ipcon), device_info_(std::move(info)) {
    QString name = naming.base_name;
    if (naming.with_hardware_version) {
        const Version hardware = device_info_->hardware_version;
        name += QString(" %1.%2").arg(hardware.major).arg(hardware.minor);
    }
    device_info_->plugin = this;
    device_info_->name = name;
    device_info_->url_part = naming.url_part;
    connect(&inventory(), &Inventory::info_changed, this, &PluginBase::device_info_changed);
}

PluginBase::~PluginBase() {
    // Also done here, since destroy_plugin() isn't called if a derived constructor throws.
    if (api_device_)
        api_device_->clear_callbacks();
}

void PluginBase::start_plugin() {
    if (plugin_state_ != PLUGIN_STATE_STOPPED)
        return;
    if (device_info_->tab_window) {
        // Restores the update icon, which is lost when the tab is docked again.
        device_info_->tab_window->add_callback_post_tab(
            [tab = QPointer<PluginBase>(this)](TabWindow &, int) {
                if (tab)
                    tab->device_info_changed(tab->device_info_->uid);
            },
            "plugin_base_device_info_changed");
    }
    if (ipcon_.get_connection_state() == IPConnection::CONNECTION_STATE_PENDING) {
        plugin_state_ = PLUGIN_STATE_PAUSED;
        return;
    }
    plugin_state_ = PLUGIN_STATE_RUNNING;
    guard([this] { activate(); });
}

void PluginBase::stop_plugin() {
    if (std::exchange(plugin_state_, PLUGIN_STATE_STOPPED) == PLUGIN_STATE_RUNNING)
        guard([this] { deactivate(); });
}

void PluginBase::pause_plugin() {
    if (plugin_state_ == PLUGIN_STATE_RUNNING) {
        plugin_state_ = PLUGIN_STATE_PAUSED;
        guard([this] { deactivate(); });
    }
    is_paused_ = true;
    emit paused();
}

void PluginBase::resume_plugin() {
    if (plugin_state_ == PLUGIN_STATE_PAUSED) {
        plugin_state_ = PLUGIN_STATE_RUNNING;
        guard([this] { activate(); });
    }
    if (std::exchange(is_paused_, false)) // this is called at each enumeration
        emit resumed();
}

void PluginBase::destroy_plugin() {
    guard([this] { destroy(); });
    emit destroying();
    if (api_device_)
        api_device_->clear_callbacks();
    disconnect(&inventory(), nullptr, this, nullptr);
    // Only these signals: Qt itself listens to others, for screen readers.
    for (auto signal : {&PluginBase::started, &PluginBase::stopped, &PluginBase::paused, &PluginBase::resumed,
                        &PluginBase::destroying})
        disconnect(this, signal, nullptr, nullptr);
    if (device_info_->tab_window)
        device_info_->tab_window->close_toplevel_window();
}

void PluginBase::run_start() {
    is_started_ = true;
    // An exception in start() must not prevent the tab's parts from starting.
    guard([this] { start(); });
    emit started();
}

void PluginBase::run_stop() {
    is_started_ = false;
    guard([this] { stop(); });
    emit stopped();
}

bool PluginBase::has_custom_version(QLabel *, QLabel *) {
    return false;
}

void PluginBase::increase_error_count() {
    ++error_count_;
    for (QLabel *label : {info_bar.label_timeouts_title.data(), info_bar.label_timeouts.data()}) {
        if (label)
            label->setStyleSheet(QString("QLabel { color: %1; font: bold; }").arg(readable_name("red")));
    }
    if (info_bar.label_timeouts)
        info_bar.label_timeouts->setText(QString::number(error_count_));
}

void PluginBase::handle_failure(const Failure &failure, OnFailure policy) {
    if (policy == OnFailure::report || !failure.is_error())
        ExceptionReporter::report(failure);
    else if (policy == OnFailure::count)
        increase_error_count();
}

void PluginBase::device_info_changed(const QString &uid) {
    if (uid != device_info_->uid || !device_info_->tab_window)
        return;
    show_updates();
    if (info_bar.label_version && !has_custom_version(nullptr, nullptr))
        info_bar.label_version->setText(get_version_string(firmware_version()));
    if (info_bar.button_parent)
        info_bar.button_parent->setText(device_info_->connected_uid);
    if (info_bar.label_position)
        info_bar.label_position->setText(position_text(device_info_->position));
}

void PluginBase::show_updates() {
    const bool has_update = device_info_->has_update();
    if (info_bar.button_update)
        info_bar.button_update->setVisible(has_update);
    if (has_update)
        device_info_->tab_window->show_update_tab_button("Update available",
                                                         [info = device_info_] { open_update(*info); });
    else
        device_info_->tab_window->hide_update_tab_button();
}

void open_update(const DeviceInfo &info) {
    MainWindowServices *window = get_main_window();
    if (!window)
        return;
    if (info.device_identifier == QuorbOXA::DEVICE_IDENTIFIER)
        window->show_oxa_quorb_update();
    else if (info.flashable_like_quorblet)
        window->show_quorblet_update(info.connected_uid, info.position);
    else
        window->show_quorb_update(info.url_part);
}

void PluginBase::add_choice(int row, const QString &label, const Choices &items, std::function<int()> read,
                            std::function<void(int)> write) {
    const auto setting = std::make_shared<InfoBarSetting>(*this);
    QList<QAction *> actions;
    for (const auto &[text, value] : items) {
        auto *action = new QAction(text, this);
        action->setData(value);
        connect(action, &QAction::triggered, this,
                [setting, write, value = value] { setting->write([write, value] { write(value); }); });
        actions.append(action);
    }
    add_config({row, label, actions});
    connect(this, &PluginBase::started, this, [setting, actions, read = std::move(read)] {
        setting->read(read, [actions](int value) {
            for (QAction *action : actions) {
                if (action->data() == value)
                    action->trigger();
            }
        });
    });
}
