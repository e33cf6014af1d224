#include "main_window/developer_window.h"

#include <algorithm>

#include <QTimer>

#include "bindings/ip_connection.h"
#include "core/callback_emulator.h"
#include "core/inventory.h"
#include "plugin_system/plugin_base.h"
#include "widgets/controls.h"

// A pending call may keep a device alive for this long.
static constexpr int LONGEST_CALL_MS = 3000;

DeveloperWindow::DeveloperWindow(QWidget *parent) : ToolWindow(parent) {
    setWindowTitle("Developer Functions");
    auto *form = new QFormLayout(this);
    add_row(form, "Runs:", label_runs_);
    add_row(form, "Objects:", label_objects_);
    add_row(form, "Collected:", label_collected_);
    add_row(form, "Uncollectable:", label_uncollectable_);
    form->addRow(make_button("Force Garbage Collector", [this] { sweep(); }));
    form->addRow(make_button("Close", [this] { close(); }));

    auto *delay = new QTimer(this);
    delay->setSingleShot(true);
    delay->setInterval(LONGEST_CALL_MS);
    connect(delay, &QTimer::timeout, this, &DeveloperWindow::sweep);
    connect(&inventory(), &Inventory::info_changed, this, [this, delay](const QString &uid) {
        watch(uid);
        delay->start();
    });
    for (const auto &info : inventory().get_device_infos())
        watch(info->uid);
}

void DeveloperWindow::watch(const QString &uid) {
    const auto info = inventory().get_device_info(uid);
    if (!info || !info->plugin || std::ranges::find(watched_, info->plugin, &Watched::tab) != watched_.end())
        return;
    const auto &device = info->plugin->api_device();
    watched_.push_back({info->plugin, device ? IPConnection::observe(*device) : std::weak_ptr<const void>()});
}

void DeveloperWindow::sweep() {
    ++runs_;
    collected_ += CallbackEmulator::join_ended();
    collected_ += int(std::erase_if(watched_, [](const auto &item) { return !item.tab && item.device.expired(); }));

    int objects = CallbackEmulator::thread_count();
    for (Watched &item : watched_) {
        objects += !item.tab.isNull() + !item.device.expired();
        if (!item.tab && !std::exchange(item.has_outlived_tab, true))
            ++uncollectable_;
    }
    label_runs_->setText(QString::number(runs_));
    label_objects_->setText(QString::number(objects));
    label_collected_->setText(QString::number(collected_));
    label_uncollectable_->setText(QString::number(uncollectable_));
}
