#pragma once

#include <ostream>

#include <QString>

// Lets GoogleTest print QStrings readably.
inline void PrintTo(const QString &text, std::ostream *out) {
    *out << '"' << text.toStdString() << '"';
}
