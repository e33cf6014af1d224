#pragma once

#include <QString>

// Groups digits from the left: "01020A", 2 -> "01 02 0A". The last group may be shorter.
inline QString group_digits(const QString &digits, int group_size) {
    QString text;
    for (int i = 0; i < digits.size(); i += group_size)
        text += (i > 0 ? " " : "") + digits.mid(i, group_size);
    return text;
}

inline QString without_spaces(const QString &text) {
    return text.simplified().remove(' ');
}
