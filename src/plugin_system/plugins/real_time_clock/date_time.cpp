#include "plugin_system/plugins/real_time_clock/date_time.h"

#include <QDateTime>
#include <QLabel>

namespace real_time_clock {

DateTime get_local_time() {
    const QDateTime now = QDateTime::currentDateTime();
    const QDate date = now.date();
    const QTime time = now.time();
    return {date.year(),   date.month(),  date.day(),       time.hour(),
            time.minute(), time.second(), time.msec() / 10, date.dayOfWeek()};
}

QString weekday_name(int weekday) {
    return WEEKDAYS.value(weekday - MONDAY);
}

QString two_digits(int number) {
    return QString("%1").arg(number, 2, 10, QChar('0'));
}

void add_fields(QGridLayout *grid, int row, const QList<QWidget *> &fields, const QStringList &separators) {
    for (int i = 0; i < fields.size(); ++i) {
        const int column = 2 * i + 1;
        grid->addWidget(fields[i], row, column);
        grid->setColumnStretch(column, 1);
        if (auto *label = qobject_cast<QLabel *>(fields[i]))
            label->setAlignment(Qt::AlignCenter);
        if (i < separators.size())
            grid->addWidget(new QLabel(separators[i]), row, column + 1);
    }
}

} // namespace real_time_clock
