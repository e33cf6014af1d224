#pragma once

#include "plugin_system/parts/control_rows.h"
#include "plugin_system/plugins/real_time_clock/alarm_group.h"
#include "plugin_system/plugins/real_time_clock/date_time_group.h"
#include "plugin_system/plugins/real_time_clock/drift_calibration.h"

namespace real_time_clock {

template <class Dev> ClockDevice get_clock_device(const Dev &device, const QString &title) {
    return {title, [device] { return device.get_timestamp(); }, access(device, &Dev::get_offset, &Dev::set_offset),
            Dev::FUNCTION_SET_OFFSET};
}

template <class Dev> Access<Alarm> alarm_access(const Dev &device) {
    return {
        [device] {
            const auto alarm = device.get_alarm();
            return Alarm{alarm.month, alarm.day, alarm.hour, alarm.minute, alarm.second, alarm.weekday, alarm.interval};
        },
        [device](const Alarm &alarm) { std::apply([device](auto... fields) { device.set_alarm(fields...); }, alarm); }};
}

template <class Dev> void build_real_time_clock(ControlRows &panel, const Dev &device, const QString &calibration) {
    PluginBase &tab = panel.tab;
    auto *times = new DateTimeGroup(tab.queued([device](const DateTimeGroup::GetTime &get_time) {
        std::apply([device](auto... fields) { device.set_date_time(fields...); }, get_time());
    }),
                                    make_dialog_button("Calibration...", [&tab, device, calibration] {
                                        return new DriftCalibration(tab, get_clock_device(device, calibration));
                                    }));
    panel.add_row(times);
    tab.poll([device] { return device.get_date_time(); },
             [times](const auto &time) { times->show_times(to_date_time(time), get_local_time()); }, 50);
}

template <class Dev> void add_alarm(ControlRows &panel, const Dev &device) {
    auto *group = new AlarmGroup;
    panel.add_row(group);
    group->connect_clock(panel.tab, alarm_access(device));
    panel.tab.on_callback(Dev::CALLBACK_ALARM, [group](int year, int month, int day, int hour, int minute, int second,
                                                       int hundredths, int weekday, int64_t) {
        group->add_triggered({year, month, day, hour, minute, second, hundredths, weekday});
    });
}

} // namespace real_time_clock
