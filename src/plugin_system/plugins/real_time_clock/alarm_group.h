#pragma once

#include <QGroupBox>
#include <QListWidget>

#include "plugin_system/parts/settings.h"
#include "plugin_system/plugins/real_time_clock/date_time.h"

namespace real_time_clock {

// Month, day, hour, minute, second and weekday of an alarm, then the interval in seconds at which it repeats. -1
// disables a field.
using Alarm = std::array<int, 7>;

// Sets the alarm of a clock and lists the triggered alarms.
class AlarmGroup : public QGroupBox {
public:
    AlarmGroup();

    void connect_clock(PluginBase &tab, const Access<Alarm> &access); // not called for firmware without alarms
    void add_triggered(const DateTime &time);

private:
    std::optional<Alarm> get_entered() const; // nullopt if it isn't a valid alarm
    void show_alarm(const Alarm &alarm);

    std::array<ValueControl, std::tuple_size_v<Alarm>> fields_;
    QPushButton *set_, *disable_;
    QListWidget *triggered_;
    SettingsGroup<Alarm> *alarm_ = nullptr;
    std::optional<Alarm> shown_; // the form's values without edits of the user
};

} // namespace real_time_clock
