#pragma once

#include <array>

#include <QGridLayout>

namespace real_time_clock {

// Year, month, day, hour, minute, second, hundredths and weekday: the order of the devices' functions.
using DateTime = std::array<int, 8>;

enum Weekday { MONDAY = 1, SATURDAY = 6 };
inline const QStringList WEEKDAYS = {"Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday", "Sunday"};

DateTime get_local_time();
QString weekday_name(int weekday); // empty if the number is invalid
QString two_digits(int number);

// Puts the fields side by side, with the separators between them.
void add_fields(QGridLayout *grid, int row, const QList<QWidget *> &fields, const QStringList &separators);

template <class Values> DateTime to_date_time(const Values &values) {
    return {values.year,   values.month,  values.day,         values.hour,
            values.minute, values.second, values.centisecond, values.weekday};
}

} // namespace real_time_clock
