#pragma once

#include <memory>
#include <vector>

#include <QLabel>
#include <QPointer>

#include "widgets/tool_window.h"

class PluginBase;

// Detects what removed devices leave behind. Watches tabs and their devices from its creation on, and sweeps some time
// after each change: tabs destroyed along with their device, and ended polling threads, count as collected, devices
// that outlive their tab as uncollectable.
class DeveloperWindow final : public ToolWindow {
public:
    explicit DeveloperWindow(QWidget *parent);

private:
    struct Watched {
        QPointer<PluginBase> tab;
        std::weak_ptr<const void> device;
        bool has_outlived_tab = false;
    };

    void watch(const QString &uid);
    void sweep();

    std::vector<Watched> watched_;
    int runs_ = 0, collected_ = 0, uncollectable_ = 0;
    QLabel *const label_runs_ = new QLabel("-");
    QLabel *const label_objects_ = new QLabel("-");
    QLabel *const label_collected_ = new QLabel("-");
    QLabel *const label_uncollectable_ = new QLabel("-");
};
