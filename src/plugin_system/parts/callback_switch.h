#pragma once

#include <QTimer>

#include "plugin_system/plugin_base.h"

// A callback that a device sends only while it is enabled.
struct CallbackSwitch {
    std::function<bool()> is_enabled;
    std::function<void()> enable, disable;
};

// Runs call each time the tab starts. Retries it like a Question, but without its low priority: the tab misses
// callbacks until this has run.
inline void run_at_start(PluginBase &tab, const std::function<void()> &call) {
    auto *next_try = new QTimer(&tab);
    next_try->setSingleShot(true);
    const auto start = [=, &tab] {
        if (tab.is_started())
            tab.queue_for(next_try, call, Ignore{}, OnFailure::count, [next_try] { next_try->start(1000); });
    };
    QObject::connect(next_try, &QTimer::timeout, &tab, start);
    QObject::connect(&tab, &PluginBase::started, next_try, start);
}

// Enables the callback while the tab runs, then restores its previous state.
inline void enable_while_running(PluginBase &tab, const CallbackSwitch &callback) {
    // Used only by the tab's queued calls. They run in order, so restore() works even if the tab is left at once.
    const auto was_disabled = std::make_shared<bool>(false);
    const auto enable = [=] {
        if (callback.is_enabled())
            return;
        *was_disabled = true;
        callback.enable();
    };
    const auto restore = [=] {
        if (!*was_disabled)
            return;
        callback.disable();
        *was_disabled = false;
    };
    run_at_start(tab, enable);
    QObject::connect(&tab, &PluginBase::stopped, &tab, tab.queued(restore, OnFailure::count));
}
