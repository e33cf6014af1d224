#pragma once

#include <ostream>

#include <QString>

// What GoogleTest shows of a text that differs.
inline void PrintTo(const QString &text, std::ostream *out) {
    *out << '"' << text.toStdString() << '"';
}
