#pragma once

#include <QGroupBox>
#include <QListWidget>

#include "plugin_system/parts/settings.h"
#include "plugin_system/plugins/real_time_clock/date_time.h"

namespace real_time_clock {

// What the time has to be for an alarm: month, day, hour, minute, second and weekday; and the seconds from each alarm
// to the next. -1 stands for any.
using Alarm = std::array<int, 7>;

// Sets the alarm of a clock and lists those that it has given.
class AlarmGroup : public QGroupBox {
public:
    AlarmGroup();

    void connect_clock(PluginBase &tab, const Access<Alarm> &access); // without it the form is dead
    void add_triggered(const DateTime &time);

private:
    std::optional<Alarm> get_entered() const; // none while it is no valid alarm
    void show_alarm(const Alarm &alarm);

    std::array<ValueControl, std::tuple_size_v<Alarm>> fields_;
    QPushButton *set_, *disable_;
    QListWidget *triggered_;
    SettingsGroup<Alarm> *alarm_ = nullptr;
    std::optional<Alarm> shown_; // what is entered while the user has changed nothing
};

} // namespace real_time_clock
