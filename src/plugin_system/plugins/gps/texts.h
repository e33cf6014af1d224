#pragma once

#include <cstdint>

#include <QString>

namespace gps {

enum Notation { DEGREES_MINUTES_SECONDS, DEGREES, DEGREES_MINUTES };

// Formats an angle in millionths of a degree: "57° 07’ 24.485’’", "57.123468°" or "57° 07.40808’".
QString angle_text(uint32_t angle, int notation);

// date is ddmmyy, time is hhmmss followed by milliseconds, as decimal numbers. Returns "Unknown" if they are invalid.
QString time_text(uint32_t date, uint32_t time, Qt::DateFormat format);

QString hundredths_text(qint64 value);
QString dilution_text(int vertical, int horizontal, int position);
QString altitude_text(int altitude, int geoidal_separation);
QString speed_text(qint64 speed);
QString fix_text(int fix, const QString &other);

} // namespace gps
