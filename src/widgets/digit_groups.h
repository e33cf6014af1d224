#pragma once

#include <QString>

// "01020A", 2 -> "01 02 0A": counts from the left, and a last group that isn't full stays short.
inline QString group_digits(const QString &digits, int group_size) {
    QString text;
    for (int i = 0; i < digits.size(); i += group_size)
        text += (i > 0 ? " " : "") + digits.mid(i, group_size);
    return text;
}

inline QString without_blanks(const QString &text) {
    return text.simplified().remove(' ');
}
