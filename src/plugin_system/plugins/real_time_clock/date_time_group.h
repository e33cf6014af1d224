#pragma once

#include <functional>

#include <QGroupBox>
#include <QLabel>
#include <QPushButton>

#include "plugin_system/plugins/real_time_clock/date_time.h"
#include "widgets/value_control.h"

namespace real_time_clock {

// Shows the time of a clock, which can be set to the time of this computer or to one that the user enters.
class DateTimeGroup : public QGroupBox {
public:
    // set_clock calls get_time, on any thread, just before it sets the clock.
    using GetTime = std::function<DateTime()>;
    DateTimeGroup(const std::function<void(const GetTime &get_time)> &set_clock, QPushButton *calibration);

    void show_times(const DateTime &clock, const DateTime &local);

private:
    struct Row {
        DateTime time = {2000, 1, 1, 0, 0, 0, 0, SATURDAY}; // as shown
        std::array<QLabel *, std::tuple_size_v<DateTime>> labels;

        void show(const DateTime &new_time);
    };

    void add_row(QGridLayout *grid, int row, const QString &title, const QList<QWidget *> &fields);
    void add_times(QGridLayout *grid, int row, const QString &title, Row &times);
    void add_manual(QGridLayout *grid, int row);
    DateTime get_manual() const;

    Row clock_, local_;
    std::array<ValueControl, std::tuple_size_v<DateTime>> manual_;
};

} // namespace real_time_clock
