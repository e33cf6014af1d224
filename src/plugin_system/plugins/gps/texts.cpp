#include "plugin_system/plugins/gps/texts.h"

#include <QDateTime>

#include "core/numbers.h"

namespace gps {

static QString padded(uint32_t number, int digits) {
    return QString::number(number).rightJustified(digits, '0');
}

QString angle_text(uint32_t angle, int notation) {
    constexpr uint32_t DEGREE = 1'000'000;
    const QString degrees = QString::number(angle / DEGREE);
    const uint32_t fraction = angle % DEGREE;
    if (notation == DEGREES)
        return degrees + "." + padded(fraction, 6) + "°";
    if (notation == DEGREES_MINUTES) {
        const uint32_t minutes = 6 * fraction; // in hundred-thousandths
        return degrees + "° " + padded(minutes / 100'000, 2) + "." + padded(minutes % 100'000, 5) + "’";
    }
    const uint32_t seconds = (36 * fraction + 5) / 10; // in thousandths
    return degrees + "° " + padded(seconds / 60'000, 2) + "’ " + padded(seconds / 1000 % 60, 2) + "." +
           padded(seconds % 1000, 3) + "’’";
}

QString time_text(uint32_t date, uint32_t time, Qt::DateFormat format) {
    const QDate day(int(2000 + date % 100), int(date / 100 % 100), int(date / 10'000));
    const uint32_t seconds = time / 1000;
    const QTime clock(int(seconds / 10'000), int(seconds / 100 % 100), int(seconds % 100), int(time % 1000));
    if (!day.isValid() || !clock.isValid())
        return "Unknown";
    return day.toString(Qt::ISODate) + " " + clock.toString(format) + " UTC";
}

QString hundredths_text(qint64 value) {
    return fixed(double(value) / 100, 2);
}

QString dilution_text(int vertical, int horizontal, int position) {
    return hundredths_text(vertical) + " / " + hundredths_text(horizontal) + " / " + hundredths_text(position);
}

QString altitude_text(int altitude, int geoidal_separation) {
    return hundredths_text(altitude) + " m (Geoidal Separation: " + hundredths_text(geoidal_separation) + " m)";
}

QString speed_text(qint64 speed) {
    return hundredths_text(speed) + " km/h";
}

QString fix_text(int fix, const QString &other) {
    return QStringList{"No Fix", "2D Fix", "3D Fix"}.value(fix - 1, other);
}

} // namespace gps
